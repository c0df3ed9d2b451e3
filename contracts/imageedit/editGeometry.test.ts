import { expect, it } from 'vitest'
import {
  computePerspectiveScale,
  cropBounds,
  getCanvasDimensions,
  getEyeDistance,
  getHomographyInverse,
  normalizeCropForCanvas,
  orientedDimensions,
} from './editGeometry'

it('knows the size in which a picture lies on the canvas', () => {
  expect(orientedDimensions({ width: 4000, height: 3000, orientation: 6 })).toEqual(size(3000, 4000))
  expect(orientedDimensions({ width: 300_000, height: 1, orientation: 3 })).toEqual(size(300_000, 1))
  for (const width of [undefined, 0, 1.5, 300_001]) {
    expect(() => orientedDimensions({ width, height: 1 })).toThrow('图片尺寸无效或超出支持范围')
  }
  for (const rotation of [90, 270, -90]) {
    expect(getCanvasDimensions(size(3000, 2000), rotation)).toEqual(size(2000, 3000))
  }
  for (const rotation of [0, 180, 360, 44]) {
    expect(getCanvasDimensions(size(3000, 2000), rotation)).toEqual(size(3000, 2000))
  }
})

it('brings crops into the canvas, and refuses those outside', () => {
  const cases: [crop: number[], bounds: number[] | null][] = [
    [
      [0, 0, 3000, 2000],
      [0, 0, 2000, 3000],
    ],
    [
      [0, 0, 2999, 2001],
      [0, 0, 2000, 3000],
    ],
    [[1, 0, 3000, 2000], null],
    [
      [0, 0, 2001, 3000],
      [0, 0, 2000, 3000],
    ],
    [
      [1, 0, 2000, 3000],
      [0, 0, 2000, 3000],
    ],
    [[2, 0, 2000, 3000], null],
    [
      [10.5, 20.4, 100.5, 50.5],
      [11, 20, 101, 51],
    ],
    [[0, 0, 0.4, 10], null],
  ]
  const canvas = size(2000, 3000)
  for (const [[left = 0, top = 0, width = 0, height = 0], bounds] of cases) {
    const find = () =>
      Object.values(
        cropBounds(normalizeCropForCanvas({ left, top, width, height }, size(3000, 2000), canvas), canvas),
      )
    if (bounds) expect(find()).toEqual(bounds)
    else expect(find).toThrow('裁剪范围超出图片边界')
  }
})

it('enlarges a tilted canvas just so far that it covers itself', () => {
  expect(computePerspectiveScale(300, 200, 0, 0, 0)).toBe(1)
  for (const [width, height] of [
    [3000, 2000],
    [900, 1600],
    [100, 4000],
  ] as const) {
    for (const [rotX, rotY, rotZ] of [
      [-22, 0, 0],
      [0, 22, 0],
      [0, 0, 45],
      [6.6, -15, -12],
      [-22, 22, 45],
    ] as const) {
      const scale = computePerspectiveScale(width, height, rotX, rotY, rotZ)
      const inverse = getHomographyInverse(rotX, rotY, rotZ, scale, getEyeDistance(width, height)) ?? []
      const [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0, g = 0, h = 0, i = 0] = inverse
      const reach = [
        [-1, -1],
        [1, -1],
        [1, 1],
        [-1, 1],
      ].map(([right = 0, down = 0]) => {
        const [x, y] = [(right * width) / 2, (down * height) / 2]
        const depth = g * x + h * y + i
        return Math.max(
          Math.abs((a * x + b * y + c) / depth) / (width / 2),
          Math.abs((d * x + e * y + f) / depth) / (height / 2),
        )
      })
      expect(Math.max(...reach)).toBeLessThanOrEqual(1)
      expect(Math.max(...reach)).toBeGreaterThan(0.999999)
    }
  }
})

function size(width: number, height: number) {
  return { width, height }
}
