import { expect, test } from 'vitest'
import { decodeText } from './readPreviewText'

test.each([
  ['a text that was cut within a character', [0xe7, 0xba, 0xb8, 0xe7, 0xba], '纸'],
  ['an older Chinese text', [0xd6, 0xec, 0xe9, 0x46, 0xbb, 0xf9, 0x2c, 0x41], '朱镕基,A'],
  ['an older Western text', [0x4b, 0xf6, 0x6c, 0x6e], 'Köln'],
])('%s can be read', (_name, bytes, text) => {
  expect(decodeText(Uint8Array.from(bytes))).toBe(text)
})
