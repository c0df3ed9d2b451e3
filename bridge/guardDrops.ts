import { listenLast } from './listenLast'

/** A dropped file that no view takes would open as a page of its own. */
export function guardDrops(): void {
  listenLast('dragover', (event) => {
    if (!isUnusedFileDrag(event)) return
    event.preventDefault()
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'none'
  })
  listenLast('drop', (event) => {
    if (isUnusedFileDrag(event)) event.preventDefault()
  })
}

function isUnusedFileDrag(event: DragEvent): boolean {
  return !event.defaultPrevented && Boolean(event.dataTransfer?.types.includes('Files'))
}
