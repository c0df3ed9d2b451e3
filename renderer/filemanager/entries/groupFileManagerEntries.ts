import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { getCanvasSizeGroupKey, getCanvasTypeGroupKey } from '../../canvascore/organize/canvasGroups'
import {
  getAssetEntry,
  getCanvasAssetExtension,
  getCanvasAssetSize,
  type OrganizeEntry,
} from '../../canvascore/organize/organizeEntry'
import type { CanvasGroupKey } from '../../canvascore/organize/sortPreference'
import { t } from '../../shell/language/t'
import { createDateGrouping, type FileManagerGroupDefinition } from './dateGroups'
import { groupBy } from './groupBy'

export interface FileManagerGroup {
  /** Unique among all groupings, so that a folded group is found folded again. */
  readonly id: string
  readonly label: string
  readonly entries: readonly OrganizeEntry[]
}

const FILE_MANAGER_TYPE_GROUPS: readonly (FileManagerGroupDefinition & { readonly extensions: string })[] = [
  {
    id: 'image',
    label: () => t('图片'),
    extensions: 'dng gif heic heif hif jpeg jpg png psd svg tif tiff webp',
  },
  { id: 'video', label: () => t('视频'), extensions: 'avi mkv mov mp4 m4v webm' },
  { id: 'audio', label: () => t('音频'), extensions: 'aac flac m4a mp3 ogg wav' },
  { id: '3d', label: () => '3D', extensions: '3ds dae fbx glb gltf obj ply stl' },
  { id: 'game-asset', label: () => t('游戏资源'), extensions: 'atlas basis bin bytes ktx2 mtl skel' },
  { id: 'pdf', label: () => 'PDF', extensions: 'pdf' },
  { id: 'document', label: () => t('文档'), extensions: 'doc docx ppt pptx xls xlsx' },
  { id: 'text', label: () => t('文本'), extensions: 'csv json ldtk md tmj tmx tsx txt yaml yml' },
  { id: 'other', label: () => t('其他'), extensions: '' },
]

const FILE_MANAGER_SIZE_GROUPS: readonly FileManagerGroupDefinition[] = [
  { id: '1gb-plus', label: () => t('1 GB 以上') },
  { id: '100mb-1gb', label: () => '100 MB ~ 1 GB' },
  { id: '10mb-100mb', label: () => '10 MB ~ 100 MB' },
  { id: '1mb-10mb', label: () => '1 MB ~ 10 MB' },
  { id: 'under-1mb', label: () => t('1 MB 以下') },
  { id: 'unknown', label: () => t('大小未知') },
]

const typeIdByExtension = new Map(
  FILE_MANAGER_TYPE_GROUPS.flatMap(({ id, extensions }) =>
    extensions.split(' ').map((extension) => [extension, id] as const),
  ),
)

/** The entries in labelled groups, in the order of the groups' table. Within a group they keep their order. */
export function groupFileManagerEntries(
  entries: readonly OrganizeEntry[],
  groupKey: CanvasGroupKey,
  now = new Date(),
): FileManagerGroup[] {
  if (groupKey === 'none') return []
  if (groupKey === 'modified') return groupByDate(entries, now)
  const [definitions, getGroupId] =
    groupKey === 'type'
      ? [FILE_MANAGER_TYPE_GROUPS, getTypeGroupId]
      : [FILE_MANAGER_SIZE_GROUPS, getSizeGroupId]
  const byId = groupBy(entries, getGroupId)
  return definitions.flatMap(({ id, label }) => toGroup(groupKey, id, label, byId.get(id)))
}

function groupByDate(entries: readonly OrganizeEntry[], now: Date): FileManagerGroup[] {
  const getDateGroup = createDateGrouping(now)
  const groups = groupBy(entries, ({ item }) => getDateGroup(readChangeTime(item)))
  return [...groups]
    .sort(([one], [other]) => other.start - one.start)
    .flatMap(([{ id, label }, grouped]) => toGroup('modified', id, label, grouped))
}

function toGroup(
  groupKey: CanvasGroupKey,
  id: string,
  label: () => string,
  entries: readonly OrganizeEntry[] | undefined,
): FileManagerGroup[] {
  return entries ? [{ id: `${groupKey}:${id}`, label: label(), entries }] : []
}

function getTypeGroupId({ item }: OrganizeEntry): string {
  // Skeletons are told by their names too, so they come before the table of extensions.
  const kind = getCanvasTypeGroupKey(item)
  if (kind === '3d' || kind === 'game-asset') return kind
  return typeIdByExtension.get(getCanvasAssetExtension(item)) ?? 'other'
}

function getSizeGroupId({ item }: OrganizeEntry): string {
  return getCanvasSizeGroupKey(getCanvasAssetSize(item))
}

/** As it is sorted; dates are parsed once for each file. */
function readChangeTime(element: CanvasImageElement): number | undefined {
  const { modified, created } = getAssetEntry(element)
  return modified || created || undefined
}
