import { expect, test } from 'vitest'
import type { CanvasElement, CanvasImageElement } from '../model/canvasElement'
import { type OrganizeEntry, UNGROUPED_FOLDER_PATH } from '../organize/organizeEntry'
import type { Box } from './bounds'
import { computeTidyPositions } from './computeTidyPositions'

function entry(
  id: string,
  ratio = 1,
  folderPath = UNGROUPED_FOLDER_PATH,
  box: Partial<Box> = {},
): OrganizeEntry {
  const asset = {
    originalName: `${id}.png`,
    createdAt: '',
    sourceWidth: ratio * 100,
    sourceHeight: 100,
    ...(folderPath !== UNGROUPED_FOLDER_PATH && { folderPath }),
  }
  const item = { id, kind: 'image', label: id, x: 0, y: 0, width: 100, height: 100, ...box, asset }
  return { item: item as unknown as CanvasImageElement, folderPath }
}

const round = (value: number) => Math.round(value * 100) / 100

/** x, y, width and height of each element. */
function listBoxes(places: ReadonlyMap<string, Box>) {
  return Object.fromEntries(
    [...places].map(([id, { x, y, width, height }]) => [id, [x, y, width, height].map(round)]),
  )
}

type Options = Parameters<typeof computeTidyPositions>[2]

function arrange(ratios: readonly number[], mode: Options['layout']['mode'], options: Partial<Options> = {}) {
  const entries = ratios.map((ratio, index) => entry(`${index}`, ratio))
  return Object.values(
    listBoxes(computeTidyPositions([], entries, { layout: { mode, size: 'small' }, ...options })),
  )
}

test('loose pictures stand above the folders, and frames line up with them', () => {
  const entries = [entry('a'), entry('b'), entry('c', 1, 'refs'), entry('d', 1, 'refs'), entry('e', 1, 'old')]
  const group = {
    id: 'g',
    kind: 'group',
    width: 9,
    height: 8,
    group: { role: 'collection', sourcePath: 'refs/' },
  }
  const places = computeTidyPositions([group as CanvasElement], entries, {
    layout: { mode: 'square', size: 'small' },
    maxWidth: 1000,
  })
  expect(listBoxes(places)).toEqual({
    a: [0, 0, 160, 160],
    b: [184, 0, 160, 160],
    c: [24, 279, 160, 160],
    d: [208, 279, 160, 160],
    e: [24, 573, 160, 160],
    g: [0, 185, 9, 8],
  })
  expect(computeTidyPositions([], [], { layout: { mode: 'masonry', size: 'small' } }).size).toBe(0)
})

test('full rows are filled to the width, the last keeps its shape', () => {
  const options = { layout: { mode: 'equal-height', size: 'medium' }, maxWidth: 700 } as const
  expect(arrange([1, 1, 1, 1, 1], 'equal-height', options)).toEqual([
    [0, 0, 338, 260],
    [362, 0, 338, 260],
    [0, 303, 338, 260],
    [362, 303, 338, 260],
    [0, 606, 260, 260],
  ])
})

test('a row grows until its narrowest picture is wide enough', () => {
  expect(arrange([0.16, 1, 8, 8, 8], 'equal-height', { maxWidth: 1000, minItemWidth: 100 })).toEqual([
    [0, 0, 225.5, 625],
    [249.5, 0, 750.5, 625],
    [0, 668, 317.33, 39.67],
    [341.33, 668, 317.33, 39.67],
    [682.67, 668, 317.33, 39.67],
  ])
})

test('without a width, rows never end and columns are as many as rows', () => {
  expect(arrange([1, 2], 'equal-height')).toEqual([
    [0, 0, 160, 160],
    [184, 0, 320, 160],
  ])
  const columns = arrange([1, 0.5, 1, 1, 2], 'masonry', { nodeGap: 0 })
  expect(columns).toEqual([
    [0, 0, 160, 160],
    [160, 0, 160, 320],
    [320, 0, 160, 160],
    [0, 179, 160, 160],
    [320, 179, 160, 80],
  ])
})
