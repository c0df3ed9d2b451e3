import { useSyncExternalStore } from 'react'
import { readStoredText, writeStoredText } from '../../shell/store/storedValue'

export const ASSET_NOTE_MAX_LENGTH = 2000

/** Raised in the window that wrote; the other windows hear the storage's own event. */
const CHANGE_EVENT = 'briskloom:note-change'

/** One key for each file, so that two windows never overwrite each other's notes. */
function noteKey(projectId: string, assetId: string): string {
  return `briskloom.assets.note.v1.${projectId}.${assetId}`
}

/** What the user has written about a file, whatever its version; empty when that is nothing. */
export function readAssetNote(projectId: string, assetId: string): string {
  return readStoredText(noteKey(projectId, assetId)) ?? ''
}

/** Answers whether the note is kept now. */
export function writeAssetNote(projectId: string, assetId: string, note: string): boolean {
  // An empty one is kept too: it tells that an older board's note has been deleted.
  const isKept = writeStoredText(noteKey(projectId, assetId), note)
  if (isKept) window.dispatchEvent(new Event(CHANGE_EVENT))
  return isKept
}

/** Keeps what an older board says about a file, unless somebody has written or deleted a note since. */
export function adoptAssetNote(projectId: string, assetId: string, note: string): boolean {
  const key = noteKey(projectId, assetId)
  return readStoredText(key) !== null || writeStoredText(key, note)
}

/** The note as it is now, also while another window changes it. */
export function useAssetNote(projectId: string, assetId: string): string {
  const key = noteKey(projectId, assetId)
  return useSyncExternalStore(followNotes, () => readShownNote(key))
}

/** Notes that views have read, by key: asking the storage for every picture that is drawn would take too long. */
const shownNotes = new Map<string, string>()
const listeners = new Set<() => void>()

function readShownNote(key: string): string {
  const note = shownNotes.get(key) ?? readStoredText(key) ?? ''
  shownNotes.set(key, note)
  return note
}

function followNotes(listener: () => void): () => void {
  if (listeners.size === 0) {
    // Nobody has heard of changes until now.
    shownNotes.clear()
    for (const event of [CHANGE_EVENT, 'storage']) window.addEventListener(event, hearChange)
  }
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
    if (listeners.size > 0) return
    for (const event of [CHANGE_EVENT, 'storage']) window.removeEventListener(event, hearChange)
  }
}

function hearChange(): void {
  shownNotes.clear()
  for (const listener of listeners) listener()
}
