import { expect, test } from 'vitest'
import { getPicturePlace } from './pictureBox'

const element = { width: 200, height: 100 }

test.each([
  [
    'a tall picture stands at the left',
    'contain',
    { width: 50, height: 100 },
    { x: 0, y: 0, width: 50, height: 100 },
    { x: 0, y: 0, width: 50, height: 100 },
  ],
  [
    'a wide one in the middle of the height',
    'contain',
    { width: 800, height: 200 },
    { x: 0, y: 25, width: 200, height: 50 },
    { x: 0, y: 0, width: 800, height: 200 },
  ],
  [
    'one that fills its element loses its sides',
    'cover',
    { width: 800, height: 200 },
    { x: 0, y: 0, width: 200, height: 100 },
    { x: 200, y: 0, width: 400, height: 200 },
  ],
] as const)('%s', (_, fit, picture, box, crop) => {
  expect(getPicturePlace(element, picture, fit)).toEqual({ box, crop })
})
