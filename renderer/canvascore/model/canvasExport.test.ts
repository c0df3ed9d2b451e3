import { expect, test } from 'vitest'
import { createCanvasProjectPayload, normalizeCanvasProjectExport } from './canvasExport'

const now = expect.stringMatching(/^\d{4}-.*Z$/)
const version = { id: 'v1', number: 1, src: 'a', originalName: 'a.png', createdAt: '' }
const asset = {
  id: 'asset',
  title: 'a',
  status: 'review',
  version: 1,
  createdAt: '',
  contentHash: 'abc',
  versions: [version],
  workingVersionId: 'v1',
  confirmedVersionId: 'v1',
}
const box = { x: 0, y: 0, width: 10, height: 10 }
const image = { id: 'image', kind: 'image', ...box, rotation: 0, src: 'a', label: 'a', asset, later: [1] }
const group = {
  ...{ id: 'group', kind: 'group', ...box, rotation: 0, label: 'Group' },
  group: { title: 'Group', role: 'collection', inferredBy: 'manual' },
}
const legacy = { id: 'old', kind: 'image', src: 'b', ...box }

const empty = {
  version: '1.2.0',
  exportedAt: now,
  viewport: { x: 0, y: 0, scale: 1 },
  elements: [],
  edges: [],
}

test.each([null, 7, 'text', [], {}, { elements: {}, edges: null, viewport: [] }])(
  '%j is an empty board',
  (data) => {
    expect(normalizeCanvasProjectExport(data)).toEqual(empty)
  },
)

test('sound records are taken as they are, damaged ones are left out', () => {
  const elements = [image, null, { ...group, label: '' }, { id: 'x', kind: 'video' }, group]
  const board = normalizeCanvasProjectExport({ version: '9', exportedAt: 'then', elements })
  expect(board).toEqual({ ...empty, exportedAt: 'then', elements: [image, group] })
  expect(board.elements[0]).toBe(image)
  const written = createCanvasProjectPayload(board)
  expect(Object.keys(written)).toEqual(['version', 'exportedAt', 'viewport', 'elements', 'edges'])
  expect(written.elements).toBe(board.elements)
})

test.each([
  [
    { x: 5, y: -5, scale: 10 },
    { x: 5, y: -5, scale: 4 },
  ],
  [
    { x: '5', y: Number.POSITIVE_INFINITY, scale: 0 },
    { x: 0, y: 0, scale: 0.18 },
  ],
  [{ scale: '2' }, { x: 0, y: 0, scale: 1 }],
])('the camera %j is read as %j', (viewport, expected) => {
  expect(normalizeCanvasProjectExport({ viewport }).viewport).toEqual(expected)
})

test('relations join what is there, and previews lead from a picture to its group', () => {
  const edges = [
    ['image', 'gone', 'version'],
    ['image', 'group', 'friend'],
    ['group', 'image', 'preview'],
    ['image', 'group', 'preview'],
    ['image', 'image', 'uses'],
  ].map(([sourceId, targetId, relation], index) => ({ id: `${index}`, sourceId, targetId, relation }))
  const board = normalizeCanvasProjectExport({ elements: [image, group], edges })
  expect(board.edges.map(({ id, sourceId, targetId }) => [id, sourceId, targetId])).toEqual([
    ['2', 'image', 'group'],
    ['3', 'image', 'group'],
    ['4', 'image', 'image'],
  ])
})

test('a picture of the first boards gets a version', () => {
  const label = '历史图片资产'
  const first = { id: 'old_v1', number: 1, src: 'b', originalName: label, createdAt: now }
  expect(normalizeCanvasProjectExport({ elements: [legacy] }).elements).toEqual([
    {
      ...{ ...legacy, rotation: 0, label },
      asset: {
        ...{ id: 'old', title: label, status: 'draft', version: 1, createdAt: now, originalName: label },
        ...{ versions: [first], workingVersionId: 'old_v1', confirmedVersionId: 'old_v1' },
      },
    },
  ])
})

test.each([
  ['its old stage', { asset: { status: 'exported', version: 2.7 } }, ['历史图片资产', 'final', 2]],
  ['a title for a blank name', { label: ' ', asset: { title: 'Logo', version: -3 } }, ['Logo', 'draft', 1]],
  ['a place that is text', { x: '0' }, undefined],
  ['no size', { width: 0 }, undefined],
])('a picture of the first boards with %s', (_, fields, expected) => {
  const [element] = normalizeCanvasProjectExport({ elements: [{ ...legacy, ...fields }] }).elements
  const shown = element?.kind === 'image' && [element.label, element.asset.status, element.asset.version]
  expect(shown || undefined).toEqual(expected)
})
