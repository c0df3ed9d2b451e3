import { EDIT_LABELS } from '../../../contracts/imageedit/editLabels'
import type { CanvasAssetVersion } from '../../canvascore/model/canvasElement'
import { t } from '../../shell/language/t'
import { formatVersionTime } from '../../shell/language/timeText'

/** What the library writes on a version that was put back: which one it was, and then the user's own words. */
const RESTORE_NOTE = /^(恢复自 V(\d+))(?:\s*·\s*([\s\S]*))?$/

export function versionOriginLabel({ note, origin }: CanvasAssetVersion): string {
  const [, , restoredNumber] = RESTORE_NOTE.exec(note ?? '') ?? []
  if (restoredNumber) return t('恢复自 V{0}', restoredNumber)
  if (origin === 'manual') return t('手动添加')
  return origin === 'watcher' ? t('文件变更') : t('首次导入')
}

export function versionUserNote({ note = '' }: CanvasAssetVersion): string {
  const restored = RESTORE_NOTE.exec(note)
  return localizeEditNote((restored ? (restored[3] ?? '') : note).trim())
}

/** The library's own words about an edit, also with the file that it was made of. */
function localizeEditNote(note: string): string {
  const label = EDIT_LABELS.find((label) => note === label || note.startsWith(`${label}自 `))
  if (!label) return note
  const source = note.slice(`${label}自 `.length)
  return source ? t('{0}自 {1}', t(label), source) : t(label)
}

/** The note to be stored for the user's words: what a version was restored from stays in it. */
export function persistedVersionNote({ note = '' }: CanvasAssetVersion, userNote: string): string {
  const [, label] = RESTORE_NOTE.exec(note) ?? []
  return [label, userNote.trim()].filter(Boolean).join(' · ')
}

export function formatCompareVersion(version: CanvasAssetVersion): string {
  return [`V${version.number}`, versionOriginLabel(version), formatVersionTime(version.createdAt)].join(' · ')
}
