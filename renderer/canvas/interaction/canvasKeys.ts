import { isEditable } from '../../shell/kit/isEditable'
import { useKeyLayer } from '../../shell/kit/keyLayers'
import { canvasDocument, deleteEdge, deleteElement, redo, undo } from '../document/canvasDocument'
import { closeContextMenu } from './canvasInteraction'

/** The board's keys, while nothing covers it. */
export function useCanvasKeys(isActive: boolean): void {
  useKeyLayer(isActive, {
    last(event) {
      if (isEditable(event.target)) return
      if (event.key === 'Escape') closeContextMenu()
      else if (handleKey(event)) event.preventDefault()
    },
  })
}

/** Answers whether the key does anything here. */
function handleKey(event: KeyboardEvent): boolean {
  const key = event.key.toLowerCase()
  if (event.ctrlKey || event.metaKey) {
    if (key === 'y' || (key === 'z' && event.shiftKey)) redo()
    else if (key === 'z') undo()
    else return false
    return true
  }
  if (key !== 'delete' && key !== 'backspace') return false
  const { selectedEdgeId, selectedIds } = canvasDocument.getState()
  if (selectedEdgeId) deleteEdge(selectedEdgeId)
  else if (selectedIds[0]) deleteElement(selectedIds[0])
  else return false
  return true
}
