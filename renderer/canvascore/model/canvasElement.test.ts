import { expect, test } from 'vitest'
import { getPendingAssetVersion } from './assetVersions'
import { createCanvasEdge, isCanvasEdge } from './canvasEdge'
import { type CanvasImageElement, isCanvasElement } from './canvasElement'
import { generateId } from './generateId'

const version = {
  id: 'v1',
  number: 1,
  src: 'a',
  originalName: 'a.png',
  createdAt: '2026-01-01T00:00:00.000Z',
}
const asset = {
  id: 'asset',
  title: 'a',
  status: 'approved',
  version: 1,
  createdAt: '2026-01-01T00:00:00.000Z',
  versions: [version],
  workingVersionId: 'v1',
  confirmedVersionId: 'v1',
} as const
const image: CanvasImageElement = {
  id: 'file_1',
  kind: 'image',
  x: 0,
  y: 0,
  width: 10,
  height: 10,
  rotation: 0,
  src: '',
  label: '',
  asset,
}
const group = {
  ...image,
  kind: 'group',
  label: 'Group',
  group: { title: 'Group', role: 'collection', inferredBy: 'structure' },
}
const comment = { id: 'c', authorId: 'me', authorName: 'Me', body: 'Good', createdAt: '' }

test.each([
  ['an image without an address', image, true],
  ['unknown further fields', { ...image, later: null }, true],
  ['a size of zero', { ...image, width: 0 }, false],
  ['half a byte', { ...image, asset: { ...asset, size: 12.5 } }, false],
  ['null in place of a missing field', { ...image, asset: { ...asset, modifiedAt: null } }, false],
  [
    'a version without address',
    { ...image, asset: { ...asset, versions: [{ ...version, src: '' }] } },
    false,
  ],
  ['an unknown working version', { ...image, asset: { ...asset, workingVersionId: 'v2' } }, false],
  ['a comment', { ...image, asset: { ...asset, comments: [comment] } }, true],
  ['an empty comment', { ...image, asset: { ...asset, comments: [{ ...comment, body: ' ' }] } }, false],
  ['a group', group, true],
  ['a group of unknown making', { ...group, group: { ...group.group, inferredBy: undefined } }, false],
])('a stored element with %s', (_, value, isGood) => {
  expect(isCanvasElement(value)).toBe(isGood)
})

test.each([
  ['relation without state', { relation: 'version' }, true],
  ['unknown relation', { relation: 'friend' }, false],
  ['empty label', { label: '' }, false],
  ['label of 81 characters', { label: 'x'.repeat(81) }, false],
])('a stored edge with %s', (_, fields, isGood) => {
  expect(isCanvasEdge({ id: 'e', sourceId: 'a', targetId: 'b', ...fields })).toBe(isGood)
})

test('a new edge says what it is and leaves out what it does not know', () => {
  const edge = createCanvasEdge({ sourceId: 'a', targetId: 'b', label: '', confidence: 0 })
  expect(edge).toEqual({
    id: expect.stringMatching(/^relation_[\w-]{12}$/),
    sourceId: 'a',
    targetId: 'b',
    relation: 'associated',
    confidence: 0,
  })
  expect(generateId('')).toMatch(/^[\w-]{12}$/)
})

test('the pending version is the marked one, else a working version that nobody confirmed', () => {
  const versions = [1, 2, 3].map((number) => ({ ...version, id: `v${number}`, number }))
  const withVersions = (changes: object) => ({ ...image, asset: { ...asset, versions, ...changes } })
  expect(getPendingAssetVersion(withVersions({}))).toBeUndefined()
  expect(getPendingAssetVersion(withVersions({ workingVersionId: 'v3' }))?.id).toBe('v3')
  const marked = versions.map((one) => (one.id === 'v2' ? { ...one, state: 'pending' } : one))
  expect(getPendingAssetVersion(withVersions({ versions: marked }))?.id).toBe('v2')
})
