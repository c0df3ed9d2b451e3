const collator = new Intl.Collator('zh-CN', { numeric: true })

/** The order of names wherever people see them. */
export const compareNames: (one: string, other: string) => number = collator.compare

/** The order of files in a space, as the gallery shows them unless the user has chosen another order. */
export function compareNewestFirst(
  one: { readonly modifiedAt: string; readonly name: string },
  other: { readonly modifiedAt: string; readonly name: string },
): number {
  if (one.modifiedAt !== other.modifiedAt) return one.modifiedAt < other.modifiedAt ? 1 : -1
  return compareNames(other.name, one.name)
}
