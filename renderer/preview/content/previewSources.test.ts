import { expect, test } from 'vitest'
import { assetUrl, readAssetAddress } from '../../../contracts/assets/assetAddress'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { getPreviewSources } from './previewSources'

test('a drawing that no picture process could draw is kept from the page, which it would hold up', () => {
  const relativePath = 'a billion parts.svg'
  const src = assetUrl('space', { relativePath, contentHash: 'a'.repeat(64), modifiedAt: '' })
  const asset = { originalName: relativePath, sourceRelativePath: relativePath }
  const listVariants = (size: object) => {
    const { addresses, full } = getPreviewSources({
      id: '1',
      src,
      label: '',
      asset: { ...asset, ...size },
    } as CanvasImageElement)
    return [full, ...addresses].map((address) => readAssetAddress(address)?.variant)
  }
  expect(listVariants({ sourceWidth: 400, sourceHeight: 400 })).toContain('original')
  expect(listVariants({})).not.toContain('original')
})
