import { expect, test } from 'vitest'
import { findNextPlace } from './nextItem'

const place = (left: number, top: number, width: number, height: number) => ({
  left,
  top,
  right: left + width,
  bottom: top + height,
})

/**
 * 0 0 1
 * 2 3 3
 * 4
 */
const places = [
  place(0, 0, 200, 100),
  place(210, 0, 100, 100),
  place(0, 110, 100, 90),
  place(110, 110, 200, 90),
  place(0, 210, 100, 100),
]

test.each([
  [0, 'right', 1],
  [1, 'left', 0],
  [1, 'right', undefined],
  [1, 'down', 3],
  [0, 'down', 2],
  [3, 'up', 1],
  [3, 'down', 4],
  [4, 'down', undefined],
  [4, 'up', 2],
] as const)('from place %i %s lies %s', (from, direction, to) => {
  expect(findNextPlace(places, from, direction)).toBe(to)
})
