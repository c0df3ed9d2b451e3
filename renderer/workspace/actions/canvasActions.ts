import { lastSegment, pathFolder } from '../../../contracts/assets/pathParts'
import { canvasCamera } from '../../canvas/camera/viewportMotion'
import { canvasDocument } from '../../canvas/document/canvasDocument'
import { isDesktopSystemPreviewFile } from '../../canvascore/importing/supportedFiles'
import type { CanvasElement, CanvasImageElement } from '../../canvascore/model/canvasElement'
import { createCanvasProjectPayload } from '../../canvascore/model/canvasExport'
import { readAssetNote } from '../../canvascore/notes/assetNotes'
import { requestDelete } from '../../preview/trash/deleteFiles'
import type { ContextMenuGroup, ContextMenuItem } from '../../shell/kit/ContextMenu'
import { Delete02, ExternalLink, FolderInput, FolderOutput, MaximizeScreen } from '../../shell/kit/icons'
import { readErrorText } from '../../shell/language/readErrorText'
import { t } from '../../shell/language/t'
import type { AssetCanvasRuntime } from '../AssetCanvasRuntime'
import { getElementFolderPath } from '../folders/folderScope'
import { openWithSystem } from '../preview/previewHosting'
import { workspaceStore } from '../workspaceStore'
import { requestDeleteSelection } from './deleteAssets'
import { canMoveAlone, listGroups, moveAssetToGroup } from './moveAssetToGroup'

type Items = readonly (ContextMenuItem | ContextMenuGroup)[]

/** What can be done with an image of the board, or with all that are chosen. */
export function listCanvasActions(element: CanvasImageElement, host: AssetCanvasRuntime): Items {
  const { elements, selectedIds } = canvasDocument.getState()
  if (selectedIds.length > 1 && selectedIds.includes(element.id)) {
    return [
      {
        id: 'remove-selected',
        label: t('移至回收站（所选素材）'),
        icon: Delete02,
        danger: true,
        end: selectedIds.length,
        run: () => requestDeleteSelection(selectedIds),
      },
    ]
  }
  const folderPath = getElementFolderPath(element) ?? ''
  const isMovable = canMoveAlone(element, host.files)
  const groups = isMovable ? listGroups(elements) : []
  return [
    ...(isDesktopSystemPreviewFile(element.asset.sourceRelativePath || element.label)
      ? []
      : [
          {
            id: 'open-preview-window',
            label: t('独立窗口打开'),
            icon: MaximizeScreen,
            run: () => openImagePreviewWindow(element, host),
          },
        ]),
    {
      id: 'open-system-preview',
      label: t('系统打开'),
      icon: ExternalLink,
      run: () => openWithSystem(element, host),
    },
    {
      id: 'delete-source',
      label: t('移至回收站'),
      icon: Delete02,
      danger: true,
      run: () => requestDelete([element], host),
    },
    ...(groups.some((path) => path !== folderPath)
      ? [
          {
            id: 'move-to-group',
            label: t('移动到分组'),
            icon: FolderInput,
            heading: `${t('选择分组')} ${groups.length}`,
            items: groups.map((path) => listGroup(path, folderPath, element, host)),
          },
        ]
      : []),
    ...(isMovable && folderPath
      ? [
          {
            id: 'remove-from-group',
            label: t('移出分组'),
            icon: FolderOutput,
            disabled: workspaceStore.getState().movingIds.has(element.id),
            run: () => moveAssetToGroup(element, '', host),
          },
        ]
      : []),
  ]
}

/** A folder to which an image can go, or in which it lies. */
function listGroup(
  path: string,
  currentPath: string,
  element: CanvasImageElement,
  host: AssetCanvasRuntime,
): ContextMenuItem {
  const isCurrent = path === currentPath
  return {
    id: path,
    label: lastSegment(path),
    tooltip: path,
    end: pathFolder(path).replaceAll('/', ' / ') || undefined,
    chosen: isCurrent || undefined,
    disabled: isCurrent,
    run: () => moveAssetToGroup(element, path, host),
  }
}

/** Writes the chosen images, with their notes and the relations among them, into a file. */
export async function exportSelected({ actions, onStatus }: AssetCanvasRuntime): Promise<void> {
  const document = canvasDocument.getState()
  const chosen = new Set(document.selectedIds)
  const elements = document.elements
    .filter(({ id }) => chosen.has(id))
    .map((element) => addNote(element, actions.projectId))
  if (elements.length === 0) return
  const edges = document.edges.filter(
    ({ sourceId, targetId }) => chosen.has(sourceId) && chosen.has(targetId),
  )
  const payload = createCanvasProjectPayload({ elements, edges, viewport: canvasCamera.getState().live })
  try {
    const path = await actions.exportCanvas(JSON.stringify(payload, null, 2))
    if (path) onStatus(t('已导出 {0} 个素材到 {1}', elements.length, path))
  } catch (error) {
    onStatus(readErrorText(error, t('另存为失败，请重试')), 'error')
  }
}

function addNote(element: CanvasElement, projectId: string): CanvasElement {
  const note = element.kind === 'image' && readAssetNote(projectId, element)
  return note ? { ...element, asset: { ...element.asset, note } } : element
}

async function openImagePreviewWindow(
  element: CanvasImageElement,
  { actions, onStatus }: AssetCanvasRuntime,
): Promise<void> {
  try {
    await actions.openPreviewWindow(element)
  } catch (error) {
    onStatus(readErrorText(error, t('无法打开独立预览窗口')), 'error')
  }
}
