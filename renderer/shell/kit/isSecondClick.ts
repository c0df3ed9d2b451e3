/**
 * Answers whether a click ends a double click. What opens something ignores it: the first click has opened it, and
 * something else may lie below the pointer by now.
 */
export function isSecondClick({ detail }: { readonly detail: number }): boolean {
  return detail > 1
}
