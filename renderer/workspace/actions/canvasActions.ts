import { canvasCamera } from '../../canvas/camera/viewportMotion'
import { canvasDocument } from '../../canvas/document/canvasDocument'
import { isDesktopSystemPreviewFile } from '../../canvascore/importing/supportedFiles'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { createCanvasProjectPayload, downloadCanvasProject } from '../../canvascore/model/canvasExport'
import { lastSegment } from '../../canvascore/organize/organizeEntry'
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
    end: path.split('/').slice(0, -1).join(' / ') || undefined,
    chosen: isCurrent || undefined,
    disabled: isCurrent,
    run: () => moveAssetToGroup(element, path, host),
  }
}

/** Offers the chosen images and the relations among them as a file. */
export function exportSelected(onStatus: AssetCanvasRuntime['onStatus']): void {
  const document = canvasDocument.getState()
  const chosen = new Set(document.selectedIds)
  const elements = document.elements.filter(({ id }) => chosen.has(id))
  if (elements.length === 0) return
  const edges = document.edges.filter(
    ({ sourceId, targetId }) => chosen.has(sourceId) && chosen.has(targetId),
  )
  downloadCanvasProject(
    createCanvasProjectPayload({ elements, edges, viewport: canvasCamera.getState().live }),
  )
  onStatus(t('已导出 {0} 个素材', elements.length))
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
