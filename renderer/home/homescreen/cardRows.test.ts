import { expect, test } from 'vitest'
import { createProjectPreviewRows } from './cardRows'

const wide = 16 / 9

test.each<[name: string, ratios: (number | undefined)[], width: number, rows: [number, number][][]]>([
  ['nothing', [], 1000, []],
  ['one', [undefined], 1000, [[[550, 309.375]]]],
  ['one portrait', [0.5], 1000, [[[160, 320]]]],
  ['one panorama', [4], 1000, [[[550, 137.5]]]],
  ['one in little room', [Number.NaN], 400, [[[400, 225]]]],
  [
    'two',
    [0, undefined],
    1000,
    [
      [
        [496, 279],
        [496, 279],
      ],
    ],
  ],
  [
    'four',
    [wide, wide, wide, wide],
    1000,
    [
      [
        [328, 184.5],
        [328, 184.5],
        [328, 184.5],
      ],
      [[328, 184.5]],
    ],
  ],
  [
    'a portrait between',
    [wide, 0.5, wide],
    1000,
    [
      [
        [774.24, 435.51],
        [217.76, 435.51],
      ],
      [[328, 184.5]],
    ],
  ],
  [
    'three in little room',
    [wide, wide, wide],
    500,
    [
      [
        [246, 138.375],
        [246, 138.375],
      ],
      [[246, 138.375]],
    ],
  ],
  [
    'four strips',
    [0.16, 0.16, 0.16, 0.16],
    1000,
    [
      [
        [93.6, 585],
        [93.6, 585],
        [93.6, 585],
      ],
      [[160, 1000]],
    ],
  ],
])('%s', (_, ratios, width, expected) => {
  const rows = createProjectPreviewRows(
    ratios.map((aspectRatio) => ({ aspectRatio })),
    width,
  )
  const readSizes = (rows: [number, number][][]) => rows.flat(2).map((size) => Math.round(size * 10))
  expect(readSizes(rows.map((row) => row.map((cell) => [cell.width, cell.height])))).toEqual(
    readSizes(expected),
  )
  expect(rows.map((row) => row.length)).toEqual(expected.map((row) => row.length))
})
