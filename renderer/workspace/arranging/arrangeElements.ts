import type { MessageKey } from '../../../contracts/language/english'
import { showHead } from '../../canvas/camera/boardHead'
import { canvasCamera } from '../../canvas/camera/viewportMotion'
import { placeElements, selectElements } from '../../canvas/document/canvasDocument'
import {
  type CanvasGroupKey,
  type CanvasSortKey,
  type CanvasSortPreference,
  writeCanvasSortPreference,
} from '../../canvascore/organize/sortPreference'
import { SORT_OPTIONS } from '../../filemanager/viewOptions'
import { t } from '../../shell/language/t'
import { workspaceStore } from '../workspaceStore'
import { layOutScope, readBoardArea, readScopedImages } from './layOutScope'

type Preference = Required<CanvasSortPreference>
type ShowStatus = (text: string) => void

/** In the order of the menu. */
export const GROUP_LABELS: Readonly<Record<CanvasGroupKey, MessageKey>> = {
  type: '按类型',
  none: '不分组',
  size: '按大小',
  modified: '按修改时间',
}

/** The present order turns round; another one begins at its start. */
export function applySort(key: CanvasSortKey, showStatus: ShowStatus): Promise<void> {
  const { arrangement } = workspaceStore.getState()
  const isTurned = arrangement.key === key && arrangement.direction === 'asc'
  return applyOrganize({ key, direction: isTurned ? 'desc' : 'asc' }, showStatus)
}

/** Orders and groups the open folder, or the whole space, in another way. */
export async function applyOrganize(
  change: Partial<Pick<Preference, 'key' | 'direction' | 'groupKey'>>,
  showStatus: ShowStatus,
): Promise<void> {
  const count = readScopedImages().length
  const { activeFolderPath } = workspaceStore.getState()
  if (count === 0) {
    showStatus(t(activeFolderPath === null ? '当前空间没有可排序的文件' : '当前文件夹没有可排序的文件'))
    return
  }
  const arrangement = chooseArrangement(change)
  if (!(await arrange())) return
  selectElements([])
  showStatus(describeOrder(arrangement, count))
}

/** Shows pictures in another shape or size. */
export async function applyImageLayout(
  change: Partial<Pick<Preference, 'layoutMode' | 'layoutSize'>>,
  showStatus: ShowStatus,
): Promise<void> {
  const before = workspaceStore.getState().arrangement
  const { layoutMode, layoutSize } = chooseArrangement(change)
  if (layoutMode === before.layoutMode && layoutSize === before.layoutSize) return
  if (readScopedImages().length === 0) showStatus(t('当前没有图片资产'))
  else await arrange()
}

/** Puts everything back in order after it was moved by hand. */
export async function organizeFolderLayout(showStatus: ShowStatus): Promise<void> {
  const count = readScopedImages().length
  if (count === 0) {
    showStatus(t('当前没有图片资产'))
    return
  }
  if (!(await arrange())) return
  selectElements([])
  showStatus(t('已整理 {0} 个素材', count))
}

export function describeOrder({ key, direction, groupKey }: Preference, count: number): string {
  const order = SORT_OPTIONS.find(({ value }) => value === key)?.label
  const texts = [order ? t(order) : '', t(direction === 'asc' ? '升序' : '降序'), count] as const
  if (groupKey === 'none') return t('按{0}{1}排列 {2} 个文件', ...texts)
  return t('已{0}分组，组内按{1}{2}排列 {3} 个文件', t(GROUP_LABELS[groupKey]), ...texts)
}

/** Remembers how the open folder, or the whole space, is arranged. */
function chooseArrangement(change: Partial<Preference>): Preference {
  const { projectId, activeFolderPath, arrangement: before } = workspaceStore.getState()
  const arrangement = { ...before, ...change }
  workspaceStore.setState({ arrangement, openMenu: null })
  if (projectId) writeCanvasSortPreference(projectId, activeFolderPath, arrangement)
  return arrangement
}

/** Answers whether it came to that: something else may have been asked for meanwhile. */
async function arrange(): Promise<boolean> {
  const places = await layOutScope()
  if (!places) return false
  placeElements(places)
  const { scale } = canvasCamera.getState().live
  showHead([...places.values()], readBoardArea(), scale)
  return true
}
