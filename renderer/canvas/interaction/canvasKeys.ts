import { isEditable } from '../../shell/kit/isEditable'
import { useKeyLayer } from '../../shell/kit/keyLayers'
import { canvasDocument, deleteEdge, deleteElement, redo, undo } from '../document/canvasDocument'
import { closeContextMenu } from './canvasInteraction'

const keys = {
  escape: closeContextMenu,
  'mod+z': undo,
  'mod+shift+z': redo,
  'mod+y': redo,
  delete: deleteSelected,
  backspace: deleteSelected,
}

/** The board's keys, while nothing covers it. */
export function useCanvasKeys(isActive: boolean): void {
  useKeyLayer(isActive, { ignores: isEditable, last: keys })
}

function deleteSelected(): void {
  const { selectedEdgeId, selectedIds } = canvasDocument.getState()
  if (selectedEdgeId) deleteEdge(selectedEdgeId)
  else if (selectedIds[0]) deleteElement(selectedIds[0])
}
