import {
  findCoveringThumbnail,
  isAssetAddress,
  isThumbnailVariant,
  readAssetAddress,
  withRetry,
  withVariant,
} from '../../../contracts/assets/assetAddress'
import { getCanvasLayoutAspectRatio, getFinderGalleryAspectRatio } from '../../canvascore/layout/aspectRatio'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { getAssetKindSource, isDrawingFile, isRasterFile } from '../../canvascore/organize/fileKinds'
import type { CanvasImageLayoutMode } from '../../canvascore/organize/sortPreference'
import { filePlaceholderDataUrl } from '../../canvascore/projection/filePlaceholder'

/**
 * The address of a file's picture in the size that fits its place. Reading ahead and showing ask with the same
 * values, and so for the same picture.
 */
export function getFileManagerThumbnailSource(
  element: CanvasImageElement,
  frameHeight?: number,
  compact = false,
): string | undefined {
  const isPicture = isRasterFile(getAssetKindSource(element))
  // Other kinds show the stand-in that is drawn for them, not the file itself.
  const source = (isPicture && element.previewSrc) || element.src || undefined
  // Drawn again, since the language may have changed.
  if (isStandIn(source)) return filePlaceholderDataUrl(getAssetKindSource(element))
  const address = isPicture && source && readAssetAddress(source)
  // Other variants ask for something special.
  if (!address || !(address.variant === 'original' || isThumbnailVariant(address.variant))) return source
  if (compact) return withVariant(source, 'list')
  const longerSide = (frameHeight ?? 0) * Math.max(1, getFinderGalleryAspectRatio({ item: element }))
  return withVariant(source, findCoveringThumbnail(longerSide, 'gallery', 'canvas', 'preview'))
}

/** How many lines of a picture its frame shows on this screen, which can't be more than the file has. */
export function getHeightInPixels(
  element: CanvasImageElement,
  frameHeight = 0,
  layoutMode: CanvasImageLayoutMode,
): number {
  const kind = getAssetKindSource(element)
  // A square cuts a tall picture above and below.
  const cut = layoutMode === 'square' ? Math.min(1, getFinderGalleryAspectRatio({ item: element })) : 1
  const height = (frameHeight * devicePixelRatio) / cut
  return isDrawingFile(kind) ? height : Math.min(height, element.asset.sourceHeight ?? height)
}

export function isStandIn(source: string | undefined): boolean {
  return source?.startsWith('data:image/svg+xml') ?? false
}

/** The small picture that a photo's camera has put into it: the address holds all of it. */
export function isStamp(source: string): boolean {
  return source.startsWith('data:image/jpeg')
}

/** What to try when a picture fails: another size of it, or the file itself. */
export function getFileManagerThumbnailFallback(source: string, elementSource: string): string | undefined {
  if (!isAssetAddress(source)) return elementSource && elementSource !== source ? elementSource : undefined
  const variant = readAssetAddress(source)?.variant ?? ''
  if (variant === 'gallery') return withVariant(source, 'canvas')
  // Every scanned picture has this one, also while its file cannot be read.
  return ['list', 'canvas', 'preview'].includes(variant) ? withVariant(source, 'gallery') : undefined
}

/** By which a picture that has failed is tried once more, past every cache that may remember the failure. */
export function getThumbnailRetrySource(source: string): string | undefined {
  return isAssetAddress(source) ? withRetry(source, Date.now()) : undefined
}

/** Answers whether the layout needs the shape of the loaded picture, having no better source for it. */
export function shouldMeasureFileManagerThumbnailRatio(
  { asset, label }: CanvasImageElement,
  source: string | undefined,
  layoutMode: CanvasImageLayoutMode,
): boolean {
  if (layoutMode === 'square') return false
  if ((asset.sourceWidth ?? 0) > 0 && (asset.sourceHeight ?? 0) > 0) return false
  const name = asset.sourceRelativePath || asset.originalName || label || source || ''
  return getCanvasLayoutAspectRatio(name) === undefined
}
