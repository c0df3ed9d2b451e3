import { expect, test, vi } from 'vitest'
import type { CanvasAsset, CanvasImageElement } from '../model/canvasElement'
import { buildFileManagerEntries, buildOrganizeEntries } from './buildOrganizeEntries'
import {
  getCanvasGroupLabel,
  getCanvasGroupPath,
  getCanvasModifiedGroupDefinition,
  getCanvasModifiedGroupKey,
  getCanvasSizeGroupDefinition,
  getCanvasSizeGroupKey,
  getCanvasTypeGroupDefinition,
  isCanvasGeneratedGroupPath,
} from './canvasGroups'
import { compareCanvasAssets } from './compareAssets'
import type { OrganizeEntry } from './organizeEntry'
import { prepareSortedEntries } from './sortedEntries'
import {
  canvasSortPreferenceStorageKey,
  desktopCanvasLayoutPreference,
  parseCanvasSortPreference,
} from './sortPreference'

/** An image at a path, with all else that its order depends on. */
function image(path: string, fields: Partial<CanvasAsset> = {}): CanvasImageElement {
  const folderPath = path.slice(0, Math.max(0, path.lastIndexOf('/'))) || undefined
  const originalName = path.slice(path.lastIndexOf('/') + 1)
  const asset = { sourceRelativePath: path, originalName, folderPath, createdAt: '2026-01-01T00:00:00Z' }
  return { id: `file_${path}`, kind: 'image', asset: { ...asset, ...fields } } as CanvasImageElement
}

const names = (entries: readonly OrganizeEntry[]) => entries.map(({ item }) => item.id.slice('file_'.length))

test.each([
  ['name', 'asc', ['b', 'img2', 'img10', 'img11']],
  ['name', 'desc', ['img11', 'img10', 'img2', 'b']],
  ['size', 'asc', ['img10', 'img2', 'b', 'img11']],
  ['size', 'desc', ['img2', 'img10', 'img11', 'b']],
  ['modified', 'desc', ['img11', 'img10', 'img2', 'b']],
] as const)('sorts by %s, %s', (key, direction, expected) => {
  const elements = [
    image('img10', { size: 5, modifiedAt: '2026-03-01T00:00:00Z' }),
    image('img2', { size: 7, modifiedAt: '2026-02-01T00:00:00Z' }),
    image('b', { createdAt: 'some day' }),
    image('img11', { modifiedAt: '2026-04-01T00:00:00Z' }),
  ]
  expect(names(buildFileManagerEntries(elements, key, direction))).toEqual(expected)
})

test('files of the same name follow the order of their folders', () => {
  const elements = ['10/front.jpg', '9/front.jpg'].map((path, index) => ({ ...image(path), id: `${index}` }))
  const [first] = buildFileManagerEntries(elements, 'name', 'asc')
  expect(first?.folderPath).toBe('9')
})

test('merging changes into a known order gives what sorting anew gives', async () => {
  const make = (number: number) =>
    image(`picture ${(number * 7919) % 3001}`, { size: number % 5 ? number % 97 : undefined })
  const first = Array.from({ length: 3000 }, (_, index) => make(index))
  const before = buildFileManagerEntries(first, 'size', 'asc')
  const second = [...first.filter((_, index) => index % 50), make(5000), make(1), make(4711)]
  await prepareSortedEntries(second, 'size')
  const after = buildFileManagerEntries(second, 'size', 'asc')
  expect(after.map(({ item }) => item)).toEqual(
    second.toSorted((left, right) => compareCanvasAssets(left, right, 'size', 'asc')),
  )
  const known = new Set(before)
  expect(after.filter((entry) => !known.has(entry))).toHaveLength(3)
})

test('the file manager takes in all below a folder and keeps a list in which nothing changed', () => {
  const elements = ['a/x.png', 'a/b/y.png', 'ab/z.png', ' Refs/i.png'].map((path) => image(path))
  const inFolder = buildFileManagerEntries(elements, 'name', 'asc', 'a')
  expect(names(inFolder)).toEqual(['a/x.png', 'a/b/y.png'])
  const changedElsewhere = elements.map((element) =>
    element.asset.folderPath === 'ab' ? { ...element } : element,
  )
  expect(buildFileManagerEntries(changedElsewhere, 'name', 'asc', 'a')).toBe(inFolder)
  expect(names(buildFileManagerEntries(elements, 'name', 'asc', ' Refs'))).toEqual([' Refs/i.png'])
})

test('the board puts loose images before the folders, and generated groups in a fixed order', () => {
  const elements = [
    image('a/1.png'),
    image('clip.mp4'),
    image('b/2.png'),
    image('chars/hero.skel', { packageKind: 'spine' }),
    image('notes.txt'),
  ]
  const blocks = (...options: [scope?: string, group?: 'none' | 'type']) =>
    buildOrganizeEntries(elements, 'name', 'desc', ...options).map(
      ({ item, folderPath }) =>
        `${getCanvasGroupLabel(folderPath, options[1] ?? 'none')}: ${item.asset.originalName}`,
    )
  expect(blocks()).toEqual([
    '未分组: notes.txt',
    '未分组: hero.skel',
    '未分组: clip.mp4',
    'b: 2.png',
    'a: 1.png',
  ])
  expect(blocks(undefined, 'type')).toEqual([
    '视频: clip.mp4',
    '游戏素材: hero.skel',
    '文本: notes.txt',
    'b: 2.png',
    'a: 1.png',
  ])
  expect(blocks('a', 'type')).toEqual(['图片: 1.png'])
})

test('only files outside folders get a generated group, and an unknown one reads as the last of its table', () => {
  const isGenerated = (path: string) =>
    (['none', 'type', 'size', 'modified'] as const).map((groupKey) =>
      isCanvasGeneratedGroupPath(getCanvasGroupPath(image(path), groupKey)),
    )
  expect(isGenerated('clip.mp4')).toEqual([false, true, true, true])
  expect(isGenerated('a/clip.mp4')).toEqual([false, false, false, false])
  expect(getCanvasTypeGroupDefinition('audio')).toMatchObject({ key: 'audio', order: 1 })
  const lookUps = [
    getCanvasTypeGroupDefinition,
    getCanvasSizeGroupDefinition,
    getCanvasModifiedGroupDefinition,
  ]
  expect(lookUps.map((lookUp) => lookUp('gone').label())).toEqual(['其他', '未识别大小', '时间未知'])
})

test.each([
  [undefined, 'unknown'],
  [0, 'under-1mb'],
  [1_048_575, 'under-1mb'],
  [1_048_576, '1mb-10mb'],
  [1024 ** 3, '1gb-plus'],
])('%s bytes belong to %s', (size, key) => {
  expect(getCanvasSizeGroupKey(size)).toBe(key)
})

test.each([
  [new Date(2026, 2, 30, 9), 'today'],
  [new Date(2026, 2, 29, 23, 59), 'yesterday'],
  [new Date(2026, 2, 23), 'last-7-days'],
  [new Date(2026, 2, 22, 23, 59), 'last-30-days'],
  [new Date(2026, 1, 1), 'earlier'],
])('a file changed at %s belongs to %s', (time, key) => {
  expect(getCanvasModifiedGroupKey(time.toISOString(), new Date(2026, 2, 30, 8))).toBe(key)
})

test.each([
  [undefined, undefined],
  ['{', undefined],
  ['{"key":"size","direction":"up"}', undefined],
  ['{"key":"size","direction":"asc"}', { key: 'size', direction: 'asc', groupKey: 'type' }],
  [
    '{"key":"name","direction":"desc","groupKey":"folder","layoutMode":"grid","layoutSize":"large"}',
    { key: 'name', direction: 'desc', groupKey: 'none', layoutMode: 'equal-height', layoutSize: 'large' },
  ],
])('reads the stored preference %s', (text, preference) => {
  expect(parseCanvasSortPreference(text)).toEqual(preference)
})

test('the board lays out a space as it was shown last, and otherwise by its own defaults', () => {
  const defaults = { key: 'created', direction: 'desc', groupKey: 'type' }
  const layout = { layoutMode: 'equal-height', layoutSize: 'small' }
  expect(desktopCanvasLayoutPreference('S')).toEqual({ ...defaults, ...layout })
  const stored = { key: 'size', direction: 'asc', layoutSize: 'large' }
  vi.stubGlobal('localStorage', { getItem: () => JSON.stringify(stored) })
  expect(desktopCanvasLayoutPreference('S')).toEqual({ ...layout, ...stored, groupKey: 'type' })
})

test('each folder of a space has a preference of its own', () => {
  expect(canvasSortPreferenceStorageKey('S', 'a b/c')).toBe('briskloom.canvas.sort.v1.S.a%20b%2Fc')
  expect(canvasSortPreferenceStorageKey('S', null)).toBe('briskloom.canvas.sort.v1.S.__root__')
})
