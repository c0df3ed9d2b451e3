import { isAssetAddress, readAssetAddress, withVariant } from '../../../contracts/assets/assetAddress'
import { isVideoSource } from '../../canvascore/media/mediaSources'
import type { CanvasAssetVersion, CanvasImageElement } from '../../canvascore/model/canvasElement'
import {
  fileExtension,
  getAssetKindSource,
  isCameraFile,
  isPsdFile,
  isRasterFile,
} from '../../canvascore/organize/fileKinds'
import { filePlaceholderDataUrl } from '../../canvascore/projection/filePlaceholder'
import { type PreviewStrategy, resolvePreviewStrategy } from './previewStrategy'

/** A larger picture comes seconds after it was "decoded", and its first zoom stops the page. */
const MOST_PIXELS = 100_000_000

/** What is loaded to show a file or one of its versions. */
export interface PreviewSources {
  readonly strategy: PreviewStrategy
  /** Tried in this order, until one can be shown. */
  readonly addresses: readonly string[]
  /** The first address takes seconds to be made: nobody asks for it before the file is in view. */
  readonly isSlow: boolean
  /** Tells content apart: a file that was only renamed keeps it. */
  readonly contentKey: string
}

export function getPreviewSources(element: CanvasImageElement, version?: CanvasAssetVersion): PreviewSources {
  const { src, previewSrc } = version ?? element
  const path = version?.originalName || getAssetKindSource(element)
  const source = isVideoSource(src) ? src : previewSrc || src
  const strategy = resolvePreviewStrategy(element, source)
  const contentKey = [element.id, readAssetAddress(source)?.revision ?? source].join(' ')
  if (strategy.content !== 'image') {
    return { strategy, addresses: [source], isSlow: false, contentKey }
  }
  if (!isRasterFile(path) || !isAssetAddress(source)) {
    if (!src.startsWith('data:')) return { strategy, addresses: [src], isSlow: false, contentKey }
    // Drawn again, since the language may have changed.
    const standIn = filePlaceholderDataUrl(path)
    return { strategy, addresses: [standIn], isSlow: false, contentKey: `${contentKey} ${standIn}` }
  }
  const [address, isSlow] = getExactPicture(path, source, version ? undefined : element.asset)
  // The first content of a file that another program has replaced is gone. Scans make no picture but the last one.
  const addresses = [address, withVariant(source, 'canvas'), withVariant(source, 'gallery')]
  return { strategy, addresses, isSlow, contentKey }
}

function getExactPicture(
  path: string,
  source: string,
  size: Pick<CanvasImageElement['asset'], 'sourceWidth' | 'sourceHeight'> | undefined,
): [address: string, isSlow: boolean] {
  if (isPsdFile(path)) return [withVariant(source, 'preview'), false]
  if ((size?.sourceWidth ?? 0) * (size?.sourceHeight ?? 0) > MOST_PIXELS) {
    return [withVariant(source, 'preview'), true]
  }
  // The browser decodes none of these.
  if (isCameraFile(path)) return [withVariant(source, 'camera'), true]
  if (/^tiff?$/.test(fileExtension(path))) return [withVariant(source, 'editor'), true]
  return [withVariant(source, 'original'), false]
}

/** Whether a picture from this address has the file's own size. */
export function isFullSize(address: string): boolean {
  const variant = readAssetAddress(address)?.variant
  return variant === 'original' || variant === 'camera' || variant === 'editor'
}

/** A picture that is there at once: the gallery shows it, or has shown it. */
export function getStandIn(address: string): string | undefined {
  return isAssetAddress(address) ? withVariant(address, 'gallery') : undefined
}
