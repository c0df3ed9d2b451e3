import { readStoredText, writeStoredText } from '../../shell/store/storedValue'

export const ASSET_NOTE_MAX_LENGTH = 2000

/** One key for each file, so that two windows never overwrite each other's notes. */
function noteKey(projectId: string, assetId: string): string {
  return `briskloom.assets.note.v1.${projectId}.${assetId}`
}

/** What the user has written about a file, whatever its version; empty when that is nothing. */
export function readAssetNote(projectId: string, assetId: string): string {
  return readStoredText(noteKey(projectId, assetId)) ?? ''
}

/** All that has been written about a space's files, by the asset's identifier. */
export function readAssetNotes(projectId: string): ReadonlyMap<string, string> {
  const start = noteKey(projectId, '')
  const keys = Object.keys(localStorage).filter((key) => key.startsWith(start))
  return new Map(keys.map((key) => [key.slice(start.length), readStoredText(key) ?? '']))
}

/** Answers whether the note is kept now. */
export function writeAssetNote(projectId: string, assetId: string, note: string): boolean {
  const key = noteKey(projectId, assetId)
  if (!writeStoredText(key, note)) return false
  // An empty note needs no place. Removing it never fails where writing has just worked.
  if (!note) localStorage.removeItem(key)
  return true
}

/** Calls when another window has changed this note. Answers the function that ends this. */
export function followAssetNote(projectId: string, assetId: string, listener: () => void): () => void {
  const key = noteKey(projectId, assetId)
  const hear = (event: StorageEvent) => {
    if (event.key === key || event.key === null) listener()
  }
  window.addEventListener('storage', hear)
  return () => window.removeEventListener('storage', hear)
}
