import { expect, test } from 'vitest'
import { readWheelZoom } from './readWheelZoom'

test.each([
  ['a notch of a mouse', [-120], 1.15],
  ['a notch back', [100], 1 / 1.15],
  ['a pinch of twelve small parts', Array(12).fill(-2), Math.exp(0.24)],
  ['a wheel that turns sideways', [0], 1],
])('%s zooms by its way', (_name, deltas, factor) => {
  const zoom = deltas.reduce((zoom, deltaY) => zoom * readWheelZoom({ deltaY, deltaMode: 0 }), 1)
  expect(zoom).toBeCloseTo(factor)
})
