import { expect, test } from 'vitest'
import { classifyFileManagerColor, classifyFileManagerPalette } from './classifyColors'

test.each([
  ['#FF0010', 'red'],
  ['#ff8000', 'orange'],
  ['#FFE000', 'yellow'],
  ['#00C040', 'green'],
  ['#00C0D0', 'cyan'],
  ['#2040F0', 'blue'],
  ['#8020F0', 'purple'],
  ['#F020A0', 'pink'],
  ['#FF0030', 'red'],
  ['#808890', 'neutral'],
  ['#200000', 'neutral'],
  ['#fff', null],
])('%s is %s', (hex, key) => expect(classifyFileManagerColor(hex)).toBe(key))

test.each([
  ['a grey picture with a clear accent has its colour', 0.54, 0.3, 'red'],
  ['one that is mostly grey is grey', 0.6, 0.3, 'neutral'],
  ['grey hardly ahead of a colour is not', 0.55, 0.45, 'red'],
  ['nothing has no colour', 0, 0, null],
])('%s', (_, grey, red, key) => {
  const palette = [
    { hex: '#808080', weight: grey },
    { hex: '#FF0000', weight: red },
  ]
  expect(classifyFileManagerPalette(palette)).toBe(key)
})
