/** A loaded picture: an image that is small enough as it is, or a drawing of a larger one or of a video's frame. */
export type Picture = HTMLImageElement | HTMLCanvasElement

export interface ImageSize {
  readonly width: number
  readonly height: number
}

export interface PaletteEntry {
  /** Upper case, "#RRGGBB". */
  readonly hex: string
  /** Share of the picture's opaque pixels. */
  readonly weight: number
}

/** Keeps the values used last, the newest at the end. */
class RecentValues<Value> {
  private readonly values = new Map<string, Value>()

  constructor(private readonly isTooFull: (values: ReadonlyMap<string, Value>) => boolean) {}

  get(source: string): Value | undefined {
    const value = this.values.get(source)
    if (value !== undefined) {
      this.values.delete(source)
      this.values.set(source, value)
    }
    return value
  }

  set(source: string, value: Value) {
    this.values.delete(source)
    this.values.set(source, value)
    for (const oldest of this.values.keys()) {
      if (!this.isTooFull(this.values)) return
      this.values.delete(oldest)
    }
  }
}

const IMAGE_CACHE_MAX_ENTRIES = 192
const IMAGE_CACHE_MAX_PIXELS = 48_000_000

const pictures = new RecentValues<Picture>(
  (values) => values.size > IMAGE_CACHE_MAX_ENTRIES || countPixels(values) > IMAGE_CACHE_MAX_PIXELS,
)
/** One pixel each. They outlive their pictures, so that a picture loaded again shows its colour meanwhile. */
const placeholders = new RecentValues<HTMLCanvasElement>((values) => values.size > 2048)
const sizes = new RecentValues<ImageSize>((values) => values.size > 128)
const palettes = new RecentValues<readonly PaletteEntry[]>((values) => values.size > 128)

export function getCachedImage(source: string): Picture | undefined {
  return pictures.get(source)
}

export function cacheImage(source: string, picture: Picture) {
  pictures.set(source, picture)
  const placeholder = createImagePlaceholder(picture)
  if (placeholder) placeholders.set(source, placeholder)
}

/** One pixel in a colour of a picture that was loaded before. */
export function getCachedImagePlaceholder(source: string): HTMLCanvasElement | undefined {
  return placeholders.get(source)
}

/** Size of the source itself, also where the picture kept is smaller. */
export function getCachedImageSize(source: string): ImageSize | undefined {
  return sizes.get(source)
}

export function cacheImageSize(source: string, size: ImageSize) {
  sizes.set(source, size)
}

export function getCachedPalette(source: string): readonly PaletteEntry[] | undefined {
  return palettes.get(source)
}

export function cachePalette(source: string, palette: readonly PaletteEntry[]) {
  palettes.set(source, palette)
}

function countPixels(values: ReadonlyMap<string, Picture>): number {
  let pixels = 0
  for (const picture of values.values()) {
    const isImage = 'naturalWidth' in picture
    const width = isImage ? picture.naturalWidth : picture.width
    const height = isImage ? picture.naturalHeight : picture.height
    pixels += Math.max(1, width * height)
  }
  return pixels
}

function createImagePlaceholder(picture: Picture): HTMLCanvasElement | undefined {
  const canvas = document.createElement('canvas')
  canvas.width = 1
  canvas.height = 1
  const context = canvas.getContext('2d')
  if (!context) return undefined
  try {
    context.drawImage(picture, 0, 0, 1, 1)
    return canvas
  } catch {
    return undefined
  }
}
