import { expect, test } from 'vitest'
import type { CanvasElement } from '../../canvascore/model/canvasElement'
import { findVisibleEdges, findVisibleElements, getCanvasRenderBounds } from './renderWindow'

const element = (id: string, x: number, y = 0) => ({ id, x, y, width: 100, height: 100 }) as CanvasElement
const size = { width: 1000, height: 500 }

test.each([
  ['at full size', { x: 0, y: 0, scale: 1 }, undefined, [-640, -640, 1640, 1140]],
  ['far out, with a smaller margin', { x: 100, y: 0, scale: 0.25 }, undefined, [-1680, -1280, 4880, 3280]],
  ['without a margin', { x: 100, y: 50, scale: 2 }, -5, [-50, -25, 450, 225]],
  ['with a broken camera', { x: 0, y: 0, scale: 0 }, 0, [0, 0, 1e6, 5e5]],
])('the drawn part of the board %s', (_, viewport, overscan, expected) => {
  const { left, top, right, bottom } = getCanvasRenderBounds(viewport, size, overscan)
  expect([left, top, right, bottom].map((value) => value + 0)).toEqual(expected)
})

test('draws what touches the window and what is pinned', () => {
  const elements = [
    element('touching', -100),
    element('far', 5000),
    element('pinned', 9000),
    element('in', 10),
  ]
  const bounds = { left: 0, top: 0, right: 100, bottom: 100 }
  const ids = findVisibleElements(elements, bounds, [null, 'pinned']).map(({ id }) => id)
  expect(ids).toEqual(['touching', 'pinned', 'in'])
})

test('draws connectors that touch or may cross the view', () => {
  const elements = [
    element('in', 0),
    element('left', -4000, 5000),
    element('right', 5120),
    element('far', 50_000),
  ]
  const edges = ['in far', 'left right', 'left far', 'in gone'].map((id) => {
    const [sourceId = '', targetId = ''] = id.split(' ')
    return { id, sourceId, targetId }
  })
  const ids = findVisibleEdges(edges, elements, elements.slice(0, 1)).map(({ edge }) => edge.id)
  expect(ids).toEqual(['in far', 'left right'])
})
