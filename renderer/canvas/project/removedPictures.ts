import { readStoredValue, writeStoredValue } from '../../shell/store/storedValue'

/** Images that people have taken off a space's board, while their files stayed. */
export function readRemovedPictures(projectId: string): ReadonlySet<string> {
  const stored = readStoredValue(storageKey(projectId))
  return new Set(Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : [])
}

export function writeRemovedPictures(projectId: string, removedIds: ReadonlySet<string>): void {
  writeStoredValue(storageKey(projectId), [...removedIds])
}

function storageKey(projectId: string): string {
  return `briskloom.canvas.removed.v1.${projectId}`
}
