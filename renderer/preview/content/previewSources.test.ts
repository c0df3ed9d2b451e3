import { expect, test } from 'vitest'
import { assetUrl, readAssetAddress } from '../../../contracts/assets/assetAddress'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { getPreviewSources } from './previewSources'

test.each([
  ['a drawing', 'a billion parts.svg', { sourceWidth: 400, sourceHeight: 400 }, true],
  ['a drawing that no picture process could draw', 'a billion parts.svg', {}, false],
  ['a picture of 300 megapixels', 'city.jpg', { sourceWidth: 20_000, sourceHeight: 15_000 }, false],
])('of %s, the page reads the original only if that does not hold it up', (_, relativePath, size, isRead) => {
  const src = assetUrl('space', { relativePath, contentHash: 'a'.repeat(64), modifiedAt: '' })
  const asset = { originalName: relativePath, sourceRelativePath: relativePath, ...size }
  const { addresses, full } = getPreviewSources({ id: '1', src, label: '', asset } as CanvasImageElement)
  const variants = [full, ...addresses].map((address) => readAssetAddress(address)?.variant)
  expect(variants.includes('original')).toBe(isRead)
})
