import { fileKindOf } from '../../../contracts/assets/fileExtensions'
import { pathExtension } from '../../../contracts/assets/pathParts'
import { sendEvent } from '../../../contracts/channels'
import type { DesktopShell } from '../../desktop/DesktopShell'
import { readNamedFiles } from '../../library/files/readNamedFiles'
import type { AnswerChannel } from '../answerChannel'

/** What pages do with the cells that they open for strangers' files. */
export function registerCellIpcHandlers(answerChannel: AnswerChannel, { cells }: DesktopShell): void {
  cells.handleNames(async (path) => (needsOthers(path) ? readNamedFiles(path) : []))
  cells.on('ended', (page, cell, reason) => sendEvent(page, 'cellEnded', { cell, reason }))
  answerChannel('cellOpen', (_, page) => cells.open(page))
  answerChannel('cellSetFile', ({ cell, ...file }, page) => cells.setFile(page, cell, file))
  answerChannel('cellClose', (cell, page) => cells.close(page, cell))
}

/** Documents and texts only speak of other files. Data in JSON can be a figure. */
function needsOthers(path: string): boolean {
  return !['document', 'pdf', 'text'].includes(fileKindOf(path)) || pathExtension(path) === '.json'
}
