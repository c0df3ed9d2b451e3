import type { OrganizeEntry } from '../../canvascore/organize/organizeEntry'
import { groupBy } from './groupBy'

/** Groups of two or more files with the same content, in the order of their first files. */
export function findDuplicateGroups(entries: readonly OrganizeEntry[]): OrganizeEntry[][] {
  // A file that has not been read yet has no hash, and is nobody's duplicate.
  const hashed = entries.filter(({ item }) => item.asset.contentHash)
  return [...groupBy(hashed, ({ item }) => item.asset.contentHash).values()].filter(
    ({ length }) => length > 1,
  )
}

/** The files that have a copy among the others, in their order. */
export function keepDuplicates(entries: readonly OrganizeEntry[]): readonly OrganizeEntry[] {
  const duplicates = new Set(findDuplicateGroups(entries).flat())
  return entries.filter((entry) => duplicates.has(entry))
}
