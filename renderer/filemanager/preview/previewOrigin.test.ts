import { expect, test } from 'vitest'
import { getImageContentRect } from './previewOrigin'

test.each([
  ['contain', { left: 10, top: 45, width: 200, height: 150 }],
  ['cover', { left: 10 - 100 / 3, top: 20, width: 800 / 3, height: 200 }],
] as const)('a 4:3 picture in a square frame, %s', (objectFit, place) => {
  const frame = { left: 10, top: 20, width: 200, height: 200 }
  const found = getImageContentRect(frame, { width: 1600, height: 1200 }, objectFit)
  for (const side of ['left', 'top', 'width', 'height'] as const) expect(found[side]).toBeCloseTo(place[side])
})
