import {
  findCoveringThumbnail,
  isThumbnailVariant,
  readAssetAddress,
  type ThumbnailVariant,
  withVariant,
} from '../../../contracts/assets/assetAddress'
import { getCanvasImagePreviewSrc } from '../../canvascore/media/mediaSources'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { getAssetKindSource, isRasterFile } from '../../canvascore/organize/fileKinds'
import { filePlaceholderDataUrl } from '../../canvascore/projection/filePlaceholder'

/** The smallest thumbnail that covers an element of this size on the screen. */
export function getCoveringVariant(longerSide: number): ThumbnailVariant {
  return findCoveringThumbnail(longerSide, 'list', 'gallery', 'canvas')
}

/** Elements never change, and their addresses are asked for whenever one is drawn anew. */
const sources = new WeakMap<CanvasImageElement, Map<ThumbnailVariant, string>>()

/** The address of an element's picture. Files without one have a stand-in, and films their first frame. */
export function getPictureSource(element: CanvasImageElement, variant: ThumbnailVariant): string {
  const name = getAssetKindSource(element)
  if (!isRasterFile(name)) {
    // Drawn again, since the language may have changed.
    return element.src.startsWith('data:') || !element.src ? filePlaceholderDataUrl(name) : element.src
  }
  const known = sources.get(element) ?? new Map<ThumbnailVariant, string>()
  sources.set(element, known)
  const source = known.get(variant) ?? createSource(element, variant)
  known.set(variant, source)
  return source
}

function createSource(element: CanvasImageElement, variant: ThumbnailVariant): string {
  // The small picture that a camera has left, until the photo itself has been read.
  if (element.previewSrc?.startsWith('data:')) return element.previewSrc
  const source = getCanvasImagePreviewSrc(element.src, element.previewSrc) ?? element.src
  return isThumbnailVariant(readAssetAddress(source)?.variant ?? '') ? withVariant(source, variant) : source
}
