import { BufferGeometry, Float32BufferAttribute, LineSegments } from 'three'
import { expect, test } from 'vitest'
import { checkEffort } from './checkEffort'

test.each([
  ['fine lines', 0.001, false],
  ['lines across the whole model', 2, true],
])('of half a million %s, a still takes too long: %s', (_name, length, isRefused) => {
  const corners = Float32Array.from({ length: 3_000_000 }, (_, index) => (index % 6 === 3 ? length : 0))
  const shape = new BufferGeometry().setAttribute('position', new Float32BufferAttribute(corners, 3))
  const check = () => checkEffort(new LineSegments(shape), 1)
  if (isRefused) expect(check).toThrow('too long')
  else check()
})
