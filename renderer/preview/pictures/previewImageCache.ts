import { loadableAddress } from '../../../contracts/wire/loadableAddress'

interface DecodedImage {
  readonly image: HTMLImageElement
  /** As it lies in memory. */
  readonly bytes: number
}

interface ImageLoad {
  readonly image: HTMLImageElement
  readonly request: Promise<HTMLImageElement>
}

const MOST_IMAGES = 32
const MOST_BYTES = 128 * 1024 * 1024

/** The one used last comes last. */
const images = new Map<string, DecodedImage>()
const loads = new Map<string, ImageLoad>()
/** The shown picture and those beside it. Two photos fill the whole cache, and would push each other out. */
let wanted: ReadonlySet<string> = new Set()

/** A picture that can be put on the page at once. */
export function getCachedPreviewImage(address: string): HTMLImageElement | undefined {
  const cached = images.get(address)
  if (!cached) return undefined
  images.delete(address)
  images.set(address, cached)
  return cached.image
}

/** Loads and decodes a picture. All who ask for one address share one load. */
export function loadPreviewImage(address: string): Promise<HTMLImageElement> {
  const cached = getCachedPreviewImage(address)
  if (cached) return Promise.resolve(cached)
  const known = loads.get(address)
  if (known) return known.request
  const image = new Image()
  image.decoding = 'async'
  image.draggable = false
  image.src = loadableAddress(address)
  const request = image
    .decode()
    .then(() => {
      keep(address, image)
      return image
    })
    .finally(() => {
      if (loads.get(address)?.image === image) loads.delete(address)
    })
  loads.set(address, { image, request })
  return request
}

/**
 * Says which pictures are in view or one step away. They stay in the cache whatever the bound, and the loads of
 * all others end: pictures that were passed in a hurry would hold up the one that is looked at.
 */
export function setWantedPreviewImages(addresses: readonly string[]): void {
  wanted = new Set(addresses)
  for (const [address, { image }] of loads) {
    if (wanted.has(address)) continue
    loads.delete(address)
    // Without its address, the decoding would wait for ever and keep its place among the loads.
    image.src = 'data:,'
  }
  trim()
}

function keep(address: string, image: HTMLImageElement): void {
  images.delete(address)
  images.set(address, { image, bytes: 4 * image.naturalWidth * image.naturalHeight })
  trim()
}

function trim(): void {
  let bytes = 0
  for (const image of images.values()) bytes += image.bytes
  for (const [address, image] of images) {
    if (images.size <= MOST_IMAGES && bytes <= MOST_BYTES) return
    if (wanted.has(address)) continue
    images.delete(address)
    bytes -= image.bytes
  }
}
