import { expect, it } from 'vitest'
import { assetUrl, historyAssetUrl, readAssetAddress, withRetry, withVariant } from './assetAddress'

const space = '0b8f7c1e-6f0a-4a52-9c1d-3a5f0e6b7d21'
const contentHash = 'a1b2c3d4'.repeat(8)
const modifiedAt = '2024-01-02T03:04:05.000Z'

it('names files whatever characters they hold, and reads them back', () => {
  const file = { relativePath: 'a b/c#1.png', contentHash, modifiedAt }
  expect(assetUrl(space, file)).toBe(
    `briskloom-asset://${space}/a%20b/c%231.png?variant=canvas&revision=${contentHash}&thumbnail=3`,
  )
  for (const relativePath of ['a/_history/b?c=1&d.png', '100% é/🎨 .png', "it's (1)!*~.png"]) {
    const read = readAssetAddress(
      assetUrl(space, { relativePath, contentHash: null, modifiedAt }, 'original'),
    )
    expect(read).toMatchObject({ projectId: space, historyHash: null, revision: modifiedAt })
    expect(decodeURIComponent(read?.path ?? '')).toBe(relativePath)
  }
  const version = readAssetAddress(historyAssetUrl(space, contentHash, 'original', 'pdf'))
  expect(version).toMatchObject({ historyHash: contentHash, variant: 'original', media: 'pdf' })
})

it('gives each size of a picture one address, however it was reached', () => {
  const file = { relativePath: "it's/c#1.png", contentHash: null, modifiedAt }
  const canvas = assetUrl(space, file, 'canvas')
  const original = assetUrl(space, file, 'original')
  expect(withVariant(original, 'canvas')).toBe(canvas)
  expect(withVariant(withRetry(canvas, 1), 'original')).toBe(original)
  expect(withVariant('data:image/png,', 'canvas')).toBe('data:image/png,')
})
