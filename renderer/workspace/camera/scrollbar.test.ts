import { expect, test } from 'vitest'
import { getCanvasScrollbarMetrics, scrollToThumb } from './getCanvasScrollbarMetrics'

const content = { start: -80, end: 1880 }
const size = { width: 900, height: 600 }
const camera = { x: 7, y: -500, scale: 1 }

test('the thumb stands where the camera does, and the camera goes where the thumb is put', () => {
  const metrics = getCanvasScrollbarMetrics(content, size, camera)
  expect(metrics?.thumbHeight).toBeCloseTo(173.88)
  expect(metrics?.thumbTop).toBeCloseTo(168.08)
  if (!metrics) return
  expect(scrollToThumb(camera, metrics, metrics.thumbTop)).toEqual({ ...camera, y: expect.closeTo(-500) })
  expect(scrollToThumb(camera, metrics, -50)).toEqual({ ...camera, y: 80 })
  expect(scrollToThumb(camera, metrics, 5000)).toEqual({ ...camera, y: -1280 })
})

test.each([
  ['an empty board', undefined, size, 1],
  ['a board in view as a whole', { start: 0, end: 601 }, size, 1],
  ['one that is far away', content, size, 0.3],
  ['an area without room', content, { width: 900, height: 32 }, 1],
])('%s has no scrollbar', (_, span, area, scale) => {
  expect(getCanvasScrollbarMetrics(span, area, { ...camera, scale })).toBeUndefined()
})
