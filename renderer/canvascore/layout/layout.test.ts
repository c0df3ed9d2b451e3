import { expect, test } from 'vitest'
import type { CanvasImageElement } from '../model/canvasElement'
import { getFinderGalleryAspectRatio } from './aspectRatio'
import {
  createFileManagerGalleryLayout,
  type FileManagerGalleryParams,
} from './createFileManagerGalleryLayout'

function entry(ratio: number, fields: object = {}) {
  const asset = { sourceRelativePath: 'a.png', sourceWidth: ratio * 100, sourceHeight: 100, ...fields }
  return {
    item: { id: `${Math.random()}`, width: 0, height: 0, asset } as CanvasImageElement,
    folderPath: 'a',
  }
}

function arrange(ratios: number[], layout: FileManagerGalleryParams['layout'], more = {}) {
  const { width, height, rows, columns } = createFileManagerGalleryLayout({
    entries: ratios.map((ratio) => entry(ratio)),
    maxWidth: 1000,
    layout,
    ...more,
  })
  const round = (value: number) => Math.round(value * 100) / 100
  const lists = rows.length > 0 ? rows : columns
  const tiles = lists.map((list) => list.map((tile) => [round(tile.width), round(tile.height)]))
  return { size: [round(width), round(height)], tiles }
}

test('rows fill the width, but the last keeps its height', () => {
  const layout = { mode: 'equal-height', size: 'small' } as const
  expect(arrange(Array(7).fill(1.5), layout)).toEqual({
    size: [1000, 300.8],
    tiles: [Array(5).fill([187.2, 124.8]), Array(2).fill([240, 160])],
  })
  expect(arrange([1], layout).tiles).toEqual([[[160, 160]]])
  // A tall strip is not blown up until it fills its row.
  expect(arrange([0.16, 8], layout).tiles[0]).toEqual([[57.6, 360]])
})

test.each([
  ['more pictures', [0.16, 1.5, 1.5, 8], [49.01, 459.49, 459.49], 306.33],
  ['more than there are columns', Array(8).fill(0.3), Array(7).fill(108), 360],
  ['the last ones, no higher than elsewhere', [0.16, 1, 1], [57.6, 360, 360], 360],
])('a row that slim pictures leave half empty takes %s', (_, ratios, widths, height) => {
  const [row] = arrange(ratios, { mode: 'equal-height', size: 'small' }).tiles
  expect(row).toEqual(widths.map((width) => [width, height]))
})

test('masonry fills the shortest column, squares share the width', () => {
  expect(arrange([1.5, 1.5, 0.5], { mode: 'masonry', size: 'small' })).toEqual({
    size: [1000, 374.4],
    tiles: [[[187.2, 124.8]], [[187.2, 124.8]], [[187.2, 374.4]], [], []],
  })
  expect(arrange([1, 2], { mode: 'square', size: 'medium' }).tiles).toEqual([
    [
      [322.67, 322.67],
      [322.67, 322.67],
    ],
  ])
})

test('extra height, narrow windows and missing files are taken as they come', () => {
  const layout = { mode: 'square', size: 'small' } as const
  expect(arrange([1, 1], layout, { maxWidth: 100, gap: -5, itemExtraHeight: 20 }).size).toEqual([100, 240])
  expect(arrange([1], layout, { maxWidth: 0 }).size).toEqual([160, 160])
  expect(arrange([], layout)).toEqual({ size: [0, 0], tiles: [] })
})

test.each([
  ['a panorama', entry(100), 8],
  ['a strip', entry(0.01), 0.16],
  ['a document', entry(1, { sourceRelativePath: 'Logo #2.pdf' }), 0.72],
  ['a skeleton', entry(1, { sourceRelativePath: 'hero.skel.bytes' }), 640 / 440],
  ['other bytes', entry(2, { sourceRelativePath: 'hero.bytes' }), 2],
  ['an unmeasured picture', entry(Number.NaN), 0.16],
])('the shape of %s', (_, subject, ratio) => {
  expect(getFinderGalleryAspectRatio(subject)).toBe(ratio)
})

test('a measured shape serves where the source names none', () => {
  const [known, unknown] = [entry(2), entry(Number.NaN)]
  const measured = new Map([known, unknown].map(({ item }) => [item.id, 3]))
  expect(getFinderGalleryAspectRatio(known, measured)).toBe(2)
  expect(getFinderGalleryAspectRatio(unknown, measured)).toBe(3)
})
