import { expect, test } from 'vitest'
import { placeBeside, type Side } from './placeBeside'

const window = { width: 400, height: 300 }
const label = { width: 60, height: 20 }

test.each<[string, Side, [left: number, top: number], { width: number; height: number }, object]>([
  ['below its control', 'bottom', [100, 100], label, { left: 90, top: 148 }],
  ['below, where there is no room above', 'top', [100, 5], label, { left: 90, top: 53 }],
  ['before, where there is no room after', 'right', [350, 100], label, { left: 282, top: 110 }],
  [
    'inside the window, where neither side has room',
    'right',
    [40, 100],
    { width: 330, height: 20 },
    { left: 8, top: 110 },
  ],
  [
    'at the left margin, when it is too wide',
    'bottom',
    [100, 100],
    { width: 500, height: 20 },
    { left: 8, top: 148 },
  ],
])('a label stands %s', (_, side, [left, top], size, place) => {
  const control = { left, top, right: left + 40, bottom: top + 40 }
  expect(placeBeside(control, size, side, window)).toEqual(place)
})
