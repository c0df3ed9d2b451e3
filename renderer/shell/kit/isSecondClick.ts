import { countClosingClicks } from './closingClicks'

/**
 * Answers whether a click ends a double click. What opens something ignores it: the first click has opened it already.
 * Whatever else lies below the pointer by now never hears it.
 */
export function isSecondClick({ detail }: { readonly detail: number }): boolean {
  return detail > 1 + countClosingClicks()
}
