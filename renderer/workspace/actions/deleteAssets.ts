import { commitCanvas, deleteElements, selectElements } from '../../canvas/document/canvasDocument'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { getCanvasAssetName } from '../../canvascore/organize/organizeEntry'
import { readErrorText } from '../../shell/language/readErrorText'
import { t } from '../../shell/language/t'
import type { AssetCanvasRuntime } from '../AssetCanvasRuntime'
import { readVisibleElements } from '../visibleElements'
import { isOpenSpace, workspaceStore } from '../workspaceStore'

type Host = Pick<AssetCanvasRuntime, 'actions' | 'onStatus'>

/** Asks whether a file may go to the system's trash. */
export function requestDeleteSource(element: CanvasImageElement): void {
  workspaceStore.setState({ pendingDeleteSource: element })
}

export function cancelDeleteSource(): void {
  if (!workspaceStore.getState().deletingSource) workspaceStore.setState({ pendingDeleteSource: null })
}

/** The preview of a file that goes passes on to its neighbour. */
export async function confirmDeleteSource({ actions, onStatus }: Host): Promise<void> {
  const { pendingDeleteSource: element, deletingSource } = workspaceStore.getState()
  if (!element || deletingSource) return
  workspaceStore.setState({ deletingSource: true })
  const nextId = findNeighbour(element.id)
  const isOpen = () => isOpenSpace(actions.projectId)
  try {
    await actions.deleteSourceFile(element)
    onStatus(t('已移至回收站：「{0}」', getCanvasAssetName(element)))
    if (!isOpen()) return
    const { previewElementId } = workspaceStore.getState()
    const preview = previewElementId === element.id && { previewElementId: nextId, previewOrigin: null }
    workspaceStore.setState({ pendingDeleteSource: null, ...preview })
    // No step leads back to a file that is in the trash.
    commitCanvas(({ elements }) => ({ elements: elements.filter(({ id }) => id !== element.id) }), {
      recordHistory: false,
    })
    selectElements([])
  } catch (error) {
    onStatus(readErrorText(error, t('移至回收站失败')), 'error')
  } finally {
    if (isOpen()) workspaceStore.setState({ deletingSource: false })
  }
}

/** Asks whether several images may leave the board. Their files stay. */
export function requestDeleteSelection(elementIds: readonly string[]): void {
  workspaceStore.setState({ pendingDeleteSelectionIds: elementIds })
}

export function cancelDeleteSelection(): void {
  workspaceStore.setState({ pendingDeleteSelectionIds: [] })
}

export function confirmDeleteSelection({ onStatus }: Pick<Host, 'onStatus'>): void {
  const { pendingDeleteSelectionIds: ids } = workspaceStore.getState()
  if (ids.length === 0) return
  deleteElements(ids)
  cancelDeleteSelection()
  onStatus(t('已从画布删除 {0} 个素材', ids.length))
}

function findNeighbour(elementId: string): string | null {
  const elements = readVisibleElements()
  const index = elements.findIndex(({ id }) => id === elementId)
  return index < 0 ? null : ((elements[index + 1] ?? elements[index - 1])?.id ?? null)
}
