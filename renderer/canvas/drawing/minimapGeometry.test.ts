import { expect, test } from 'vitest'
import { centerOnMapPoint, getCameraBox, getMinimapGeometry } from './minimapGeometry'

/** A board of this size with its margin. */
const board = (width: number, height: number) => [{ x: 80, y: 80, width: width - 160, height: height - 160 }]
const size = { width: 1000, height: 500 }

test.each([
  ['a tall board is stretched', 1000, 3000, { scaleX: 0.16, scaleY: 0.028, offsetX: 0, offsetY: 0 }],
  ['one just less tall is not', 1000, 2400, { scaleX: 0.035, scaleY: 0.035, offsetX: 62.5 }],
  ['a wide one stands in the middle', 2000, 500, { scaleX: 0.08, scaleY: 0.08, offsetX: 0, offsetY: 22 }],
])('%s', (_, width, height, expected) => {
  expect(getMinimapGeometry(board(width, height))).toMatchObject(expected)
})

test('the camera stays on the map, and a press on the map brings its place into the middle', () => {
  const geometry = getMinimapGeometry(board(2000, 500))
  if (!geometry) throw new Error('No map')
  expect(getCameraBox({ x: -9e5, y: 9e5, scale: 1 }, size, geometry)).toEqual({
    x: 156,
    y: 0,
    width: 4,
    height: 4,
  })
  expect(getCameraBox({ x: 0, y: 0, scale: 0.2 }, size, geometry)).toMatchObject({ x: 0, width: 160 })
  const camera = centerOnMapPoint({ x: 80, y: 42 }, { x: 0, y: 0, scale: 2 }, size, geometry)
  expect(camera).toEqual({ x: 500 - 1000 * 2, y: 250 - 250 * 2, scale: 2 })
  expect(getMinimapGeometry([])).toBeUndefined()
})
