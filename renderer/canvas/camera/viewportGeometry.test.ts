import { expect, test } from 'vitest'
import { getConnectorPathData, getConnectorPortPositions } from './connectorGeometry'
import { fitElementsViewport, getCanvasOrganizedTopGap, zoomCanvasViewport } from './viewportGeometry'

const box = (x: number, y: number, width = 100, height = width) => ({ x, y, width, height })
const screen = { width: 1280, height: 720 }

test('zooming keeps what lies under the pointer', () => {
  const anchor = { x: 300, y: 250 }
  expect(zoomCanvasViewport({ x: 100, y: 50, scale: 1 }, 2, anchor)).toEqual({ x: -100, y: -150, scale: 2 })
  expect(zoomCanvasViewport({ x: 100, y: 50, scale: 0 }, 2, anchor)).toEqual({ x: 100, y: 50, scale: 2 })
})

test.each([
  ['a small picture, not enlarged', [box(0, 0)], screen, { x: 590, y: 189, scale: 1 }],
  [
    'a board too wide for any scale',
    [box(0, 0), box(99_900, 0)],
    screen,
    { x: -8360, y: 198.02, scale: 0.18 },
  ],
  [
    'a window smaller than any fit',
    [box(0, 0, 240)],
    { width: 200, height: 150 },
    { x: 131.69, y: 64.62, scale: 0.77 },
  ],
])('fits %s', (_, boxes, size, expected) => {
  const viewport = fitElementsViewport(boxes, size)
  for (const key of ['x', 'y', 'scale'] as const) expect(viewport?.[key]).toBeCloseTo(expected[key], 1)
})

test('fits nothing for no pictures, and very many without a fault', () => {
  expect(fitElementsViewport([], screen)).toBeUndefined()
  const many = Array.from({ length: 200_000 }, (_, index) => box(index, 0))
  expect(fitElementsViewport(many, screen)?.scale).toBe(0.18)
})

test('the room above organised content grows with the window, within bounds', () => {
  expect([200, 500, 1000].map(getCanvasOrganizedTopGap)).toEqual([32, 60, 96])
})

test('connectors join the sides that face each other', () => {
  const ports = (x: number, y: number, direction?: 'vertical') =>
    getConnectorPortPositions(box(0, 0), box(x, y), direction)
  expect(ports(0, 300)).toEqual({ from: { x: 110, y: 50 }, to: { x: -10, y: 350 } })
  expect(ports(-300, 0)).toEqual({ from: { x: -10, y: 50 }, to: { x: -190, y: 50 } })
  expect(ports(0, 300, 'vertical')).toEqual({ from: { x: 50, y: 110 }, to: { x: 50, y: 290 } })
})

test.each([
  [100, 0, undefined, 'M 0 0 C 96 0 4 0 100 0'],
  [1000, 0, undefined, 'M 0 0 C 260 0 740 0 1000 0'],
  [-100, 50, undefined, 'M 0 0 C -120 0 20 50 -100 50'],
  [50, 400, 'vertical', 'M 0 0 C 0 180 50 220 50 400'],
] as const)('a connector to %d, %d bends', (x, y, direction, path) => {
  expect(getConnectorPathData({ x: 0, y: 0 }, { x, y }, direction)).toBe(path)
})
