import { isAssetAddress, isThumbnailVariant, THUMBNAIL_SIZES } from '../../../contracts/assets/assetAddress'

const limits = {
  /** Together and each. */
  bytes: 256 * 1024 * 1024,
  entries: 8192,
  previewBytes: 64 * 1024 * 1024,
  previewEntries: 8192,
  previewSize: 64,
} as const

/** The smallest first: each can stand in for those before it. */
const variants = Object.keys(THUMBNAIL_SIZES)

/** Decoded thumbnails that nobody shows. A tiny copy outlives each of them. */
export class ThumbnailCache {
  /** The longest unused first. */
  private readonly pictures = new Map<string, HTMLImageElement>()
  private bytes = 0
  private readonly previews = new Map<string, HTMLCanvasElement>()
  private previewBytes = 0

  has(source: string): boolean {
    return this.pictures.has(source)
  }

  hasEquivalent(source: string): boolean {
    return equivalentSources(source).some((equivalent) => this.pictures.has(equivalent))
  }

  hasPreview(source: string): boolean {
    return this.previews.has(previewKey(source))
  }

  /** Draws the tiny copy of a picture that has been seen before; answers whether there is one. */
  paintPreview(source: string, canvas: HTMLCanvasElement): boolean {
    const key = previewKey(source)
    const preview = this.previews.get(key)
    if (!preview) return false
    moveToEnd(this.previews, key, preview)
    canvas.width = preview.width
    canvas.height = preview.height
    canvas.getContext('2d')?.drawImage(preview, 0, 0)
    return true
  }

  /** The picture, or a larger one of the same file, which belongs to the caller from now on. */
  take(source: string): HTMLImageElement | undefined {
    for (const equivalent of equivalentSources(source)) {
      const image = this.remove(equivalent)
      if (image) return image
    }
    return undefined
  }

  private remove(source: string): HTMLImageElement | undefined {
    const image = this.pictures.get(source)
    if (image) {
      this.pictures.delete(source)
      this.bytes -= countBytes(image)
    }
    return image
  }

  keep(source: string, image: HTMLImageElement): void {
    const bytes = countBytes(image)
    if (!image.complete || bytes === 0 || bytes > limits.bytes) return
    this.remove(source)
    this.pictures.set(source, image)
    this.bytes += bytes
    while (this.bytes > limits.bytes || this.pictures.size > limits.entries) {
      const [oldest = ''] = this.pictures.keys()
      const evicted = this.remove(oldest)
      if (evicted) this.rememberPreview(oldest, evicted)
    }
  }

  private rememberPreview(source: string, image: HTMLImageElement): void {
    const key = previewKey(source)
    const known = this.previews.get(key)
    if (known) {
      moveToEnd(this.previews, key, known)
      return
    }
    const { naturalWidth: width, naturalHeight: height } = image
    const scale = Math.min(1, limits.previewSize / Math.max(width, height))
    const preview = document.createElement('canvas')
    preview.width = Math.max(1, Math.round(width * scale))
    preview.height = Math.max(1, Math.round(height * scale))
    preview.getContext('2d')?.drawImage(image, 0, 0, preview.width, preview.height)
    this.previews.set(key, preview)
    this.previewBytes += preview.width * preview.height * 4
    while (this.previewBytes > limits.previewBytes || this.previews.size > limits.previewEntries) {
      const [oldest] = this.previews
      if (!oldest) break
      this.previews.delete(oldest[0])
      this.previewBytes -= oldest[1].width * oldest[1].height * 4
    }
  }
}

/** The source itself, then larger thumbnails of the same picture. */
function equivalentSources(source: string): readonly string[] {
  const variant = isAssetAddress(source) && /[?&]variant=(\w+)/.exec(source)?.[1]
  if (!variant || !isThumbnailVariant(variant)) return [source]
  const larger = variants.slice(variants.indexOf(variant) + 1)
  return [source, ...larger.map((other) => source.replace(`variant=${variant}`, `variant=${other}`))]
}

/** Equal for all sizes and retries of one content. */
function previewKey(source: string): string {
  if (!isAssetAddress(source)) return source
  return source.replace(/(?<=[?&])(?:variant|thumbnail|retry)=[^&]*&?/g, '').replace(/[?&]$/, '')
}

function countBytes(image: HTMLImageElement): number {
  return image.naturalWidth * image.naturalHeight * 4
}

function moveToEnd<Key, Value>(map: Map<Key, Value>, key: Key, value: Value): void {
  map.delete(key)
  map.set(key, value)
}
