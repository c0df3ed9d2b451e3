import type { Box } from '../../canvascore/layout/bounds'
import {
  FOLDER_FRAME_BOTTOM_SPACE,
  FOLDER_FRAME_HORIZONTAL_PADDING,
  FOLDER_FRAME_TOP_SPACE,
} from '../../canvascore/layout/nodeMetrics'
import type { CanvasElement } from '../../canvascore/model/canvasElement'
import {
  compareCanvasGroupCollections,
  findUnframedPath,
  getCanvasBlockPath,
  getCanvasGroupLabel,
  isCanvasGeneratedGroupPath,
} from '../../canvascore/organize/canvasGroups'
import { normalizeFolderPath } from '../../canvascore/organize/organizeEntry'
import type { CanvasGroupKey } from '../../canvascore/organize/sortPreference'
import { t } from '../../shell/language/t'

export type FolderFrameStatus = 'inbox' | 'archive' | 'reference' | 'default'

/** What is drawn around the pictures of one folder or generated group. */
export interface FolderFrame extends Box {
  readonly path: string
  /** In the present language. */
  readonly title: string
  readonly status: FolderFrameStatus
  readonly assetCount: number
}

export interface FolderFrameOptions {
  /** The folder being viewed, which has no frame of its own. */
  readonly folderScope?: string | null
  readonly groupKey?: CanvasGroupKey
}

interface Group {
  left: number
  top: number
  right: number
  bottom: number
  count: number
}

/** Folder names that tell a status, in any letter case and at any depth. The first row that fits counts. */
const statusNames = [
  ['inbox', new Set(['inbox', 'unsorted', 'todo', 'new', '待整理', '未整理'])],
  ['archive', new Set(['archive', 'archived', 'rejected', 'reject', 'old', 'deprecated', '归档', '废弃'])],
  ['reference', new Set(['reference', 'references', 'ref', 'refs', '参考'])],
] as const

const statusLabels: Readonly<Record<FolderFrameStatus, () => string>> = {
  inbox: () => t('待整理'),
  archive: () => t('归档'),
  reference: () => t('参考'),
  default: () => '',
}

/** The frames from back to front. Each holds exactly its own folder's pictures, not those of folders below it. */
export function buildFolderFrames(
  elements: readonly CanvasElement[],
  { folderScope, groupKey = 'none' }: FolderFrameOptions,
): FolderFrame[] {
  const groups = groupElements(elements, groupKey, folderScope)
  groups.delete(findUnframedPath(groups.keys()) ?? '')
  if (folderScope) groups.delete(normalizeFolderPath(folderScope) ?? '')

  const order = (path: string) => ({ path, assets: [] })
  return [...groups]
    .sort(([one], [other]) => compareCanvasGroupCollections(order(one), order(other), groupKey))
    .map(([path, group]) => toFolderFrame(path, group, groupKey))
}

export function getFrameStatus(path: string): FolderFrameStatus {
  const names = path.toLowerCase().split('/')
  return statusNames.find(([, known]) => names.some((name) => known.has(name)))?.[0] ?? 'default'
}

function groupElements(
  elements: readonly CanvasElement[],
  groupKey: CanvasGroupKey,
  folderScope: string | null | undefined,
): Map<string, Group> {
  const groups = new Map<string, Group>()
  for (const element of elements) {
    if (element.kind !== 'image') continue
    const path = getCanvasBlockPath(element, groupKey, folderScope)
    let group = groups.get(path)
    if (!group) {
      group = { left: Infinity, top: Infinity, right: -Infinity, bottom: -Infinity, count: 0 }
      groups.set(path, group)
    }
    const { x, y, width, height } = element
    if (x < group.left) group.left = x
    if (y < group.top) group.top = y
    if (x + width > group.right) group.right = x + width
    if (y + height > group.bottom) group.bottom = y + height
    group.count++
  }
  return groups
}

function toFolderFrame(path: string, group: Group, groupKey: CanvasGroupKey): FolderFrame {
  const isGenerated = isCanvasGeneratedGroupPath(path)
  const status = isGenerated ? 'default' : getFrameStatus(path)
  const label = isGenerated ? getCanvasGroupLabel(path, groupKey) : getFolderLabel(path)
  return {
    path,
    title: [label, statusLabels[status]()].filter(Boolean).join(' · '),
    status,
    assetCount: group.count,
    x: group.left - FOLDER_FRAME_HORIZONTAL_PADDING,
    y: group.top - FOLDER_FRAME_TOP_SPACE,
    width: group.right - group.left + 2 * FOLDER_FRAME_HORIZONTAL_PADDING,
    height: group.bottom - group.top + FOLDER_FRAME_TOP_SPACE + FOLDER_FRAME_BOTTOM_SPACE,
  }
}

function getFolderLabel(path: string): string {
  const names = path.split('/').map((name) => name.trim())
  return names.findLast(Boolean) ?? t('未命名目录')
}
