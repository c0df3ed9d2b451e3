import { expect, test } from 'vitest'
import {
  getOrganizedLayoutMetrics,
  getOrganizedViewport,
  keepOrganizedContentInViewport,
} from './organizedLayout'

const area = { width: 1440, height: 900, sidebarWidth: 200 }
const box = (x: number, y: number, width: number, height: number) => ({ x, y, width, height })

test.each([
  [1, { maxWidth: 1192, minItemWidth: 100, nodeGap: 24 }],
  [0.5, { maxWidth: 2384, minItemWidth: 200, nodeGap: 48 }],
  [5, { maxWidth: 298, minItemWidth: 25, nodeGap: 6 }],
])('at the scale %d, a layout fills the same pixels', (scale, metrics) => {
  expect(getOrganizedLayoutMetrics(area, scale)).toEqual(metrics)
})

test.each([
  ['no pictures', [], 1, { x: 224, y: 32, scale: 1 }],
  ['a narrow layout', [box(0, 0, 192, 10)], 1, { x: 724, y: 96, scale: 1 }],
  ['a wide layout', [box(100, 50, 5000, 10)], 0.5, { x: 174, y: 71, scale: 0.5 }],
])('the head of %s is shown beside the sidebar', (_, boxes, scale, viewport) => {
  expect(getOrganizedViewport(boxes, area, scale)).toEqual(viewport)
})

test.each([
  ['partly in view', box(0, -50, 100, 60), [500, 0]],
  ['above', box(0, -500, 100, 100), [500, 500]],
  ['below', box(0, 1000, 100, 100), [500, -200]],
  ['behind the sidebar', box(-400, 0, 100, 100), [624, 0]],
  ['beyond the right edge', box(1000, 0, 100, 100), [316, 0]],
])('pictures %s come into view', (_, content, [x, y]) => {
  const viewport = { x: 500, y: 0, scale: 1 }
  expect(keepOrganizedContentInViewport(viewport, [content], area)).toEqual({ x, y, scale: 1 })
  expect(keepOrganizedContentInViewport(viewport, [], area)).toBe(viewport)
})
