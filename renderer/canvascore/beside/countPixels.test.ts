import sharp from 'sharp'
import { expect, test } from 'vitest'
import { countPixels } from './countPixels'

test.each([
  ['png', {}, 3],
  ['jpeg', { progressive: true }, 3],
  ['webp', {}, 3],
  ['webp', {}, 4],
  ['webp', { lossless: true }, 3],
  ['gif', {}, 3],
  ['avif', {}, 4],
] as const)('the pixels of a %s, %o', async (format, options, channels) => {
  const picture = sharp({
    create: { width: 300, height: 170, channels, background: { r: 200, g: 9, b: 99, alpha: 0.5 } },
  })
  const bytes = await picture
    .withExif({ IFD0: { Artist: 'Ida' } })
    .toFormat(format, options)
    .toBuffer()
  expect(countPixels(bytes)).toBe(300 * 170)
})
