import { colorDistance, type Rgb, rgbToHex } from './colorSpace'
import { loadCanvasImage, retainImageLoad } from './loadCanvasImage'
import { cachePalette, getCachedPalette, type PaletteEntry, type Picture } from './pictureCaches'

/** Longest side of what is looked at. */
const SAMPLE_DIMENSION = 72
const LEAST_ALPHA = 180
/** Fewer colours are never computed, so that a later question finds enough of them. */
const LEAST_COLORS = 8
/** First the colours that fill the picture and look clearly different, then smaller and nearer ones. */
const PASSES = [
  { leastWeight: 0.012, leastDistance: 0.085 },
  { leastWeight: 0, leastDistance: 0.045 },
]

const requests = new Map<string, Promise<readonly PaletteEntry[]>>()

/** The main colours of a picture, or of a film's first frame. */
export async function extractImagePalette(source: string, limit = LEAST_COLORS): Promise<readonly string[]> {
  return (await extractImagePaletteDetails(source, limit)).map(({ hex }) => hex)
}

/** The same, each with its share of the picture. All who ask for one picture at a time share the work. */
export async function extractImagePaletteDetails(
  source: string,
  limit = LEAST_COLORS,
): Promise<readonly PaletteEntry[]> {
  const cached = getCachedPalette(source)
  if (cached) return cached.slice(0, limit)
  let request = requests.get(source)
  if (!request) {
    request = readPalette(source, Math.max(LEAST_COLORS, limit)).finally(() => requests.delete(source))
    requests.set(source, request)
  }
  return (await request).slice(0, limit)
}

async function readPalette(source: string, limit: number): Promise<readonly PaletteEntry[]> {
  const release = retainImageLoad(source)
  const picture = await loadCanvasImage(source).finally(release)
  const palette = choosePalette(readPixels(picture), limit)
  cachePalette(source, palette)
  return palette
}

function readPixels(picture: Picture): Uint8ClampedArray {
  const { width, height } = picture
  const scale = Math.min(1, SAMPLE_DIMENSION / Math.max(1, width, height))
  const sample = document.createElement('canvas')
  sample.width = Math.max(1, Math.round(width * scale))
  sample.height = Math.max(1, Math.round(height * scale))
  const context = sample.getContext('2d', { willReadFrequently: true })
  if (!context) return new Uint8ClampedArray()
  context.drawImage(picture, 0, 0, sample.width, sample.height)
  return context.getImageData(0, 0, sample.width, sample.height).data
}

/** Pixels come as red, green, blue and alpha. Colours that look alike count as the heaviest of them. */
export function choosePalette(pixels: ArrayLike<number>, limit: number): readonly PaletteEntry[] {
  const { buckets, pixelCount } = countColors(pixels)
  const candidates = buckets
    .sort((one, other) => other.count - one.count)
    .map(({ count, sums: [red, green, blue] }) => ({
      color: [red / count, green / count, blue / count] as Rgb,
      weight: count / pixelCount,
    }))
  const chosen: typeof candidates = []
  for (const { leastWeight, leastDistance } of PASSES) {
    for (const candidate of candidates) {
      if (chosen.length >= limit) break
      if (chosen.length > 0 && candidate.weight < leastWeight) continue
      const isNew = chosen.every(({ color }) => colorDistance(color, candidate.color) >= leastDistance)
      if (isNew) chosen.push(candidate)
    }
  }
  return chosen.map(({ color, weight }) => ({ hex: rgbToHex(color), weight }))
}

interface Bucket {
  count: number
  readonly sums: [red: number, green: number, blue: number]
}

/** Gathers pixels whose channels agree in their top four bits. */
function countColors(pixels: ArrayLike<number>): { buckets: Bucket[]; pixelCount: number } {
  const buckets = new Map<number, Bucket>()
  let pixelCount = 0
  for (let index = 0; index < pixels.length; index += 4) {
    const [red = 0, green = 0, blue = 0, alpha = 0] = [0, 1, 2, 3].map((channel) => pixels[index + channel])
    if (alpha < LEAST_ALPHA) continue
    pixelCount += 1
    const key = ((red >> 4) << 8) | ((green >> 4) << 4) | (blue >> 4)
    const bucket = buckets.get(key) ?? { count: 0, sums: [0, 0, 0] }
    bucket.count += 1
    bucket.sums[0] += red
    bucket.sums[1] += green
    bucket.sums[2] += blue
    buckets.set(key, bucket)
  }
  return { buckets: [...buckets.values()], pixelCount }
}
