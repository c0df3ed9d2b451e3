import { loadableAddress } from '../../../contracts/wire/loadableAddress'
import { releaseMedia } from './loadVideoFrame'
import { isVideoSource } from './mediaSources'
import { cacheImageSize, getCachedImageSize, type ImageSize } from './pictureCaches'

const VIDEO_METADATA_TIMEOUT_MS = 2500
/** Stands in for a size that cannot be read. */
const UNKNOWN_SIZE: ImageSize = { width: 420, height: 320 }

const requests = new Map<string, Promise<ImageSize>>()

/** The size of a picture or video in pixels. Never fails. */
export async function readBrowserImageSize(source: string): Promise<ImageSize> {
  const cached = getCachedImageSize(source)
  if (cached) return cached
  const known = requests.get(source)
  if (known) return known
  const request = isVideoSource(source) ? readVideoSize(source) : readImageSize(source)
  requests.set(source, request)
  const size = await request
  requests.delete(source)
  cacheImageSize(source, size)
  return size
}

/** An image that names no size of its own, as some drawings do, has the one at which the page would show it. */
export function readSize(image: HTMLImageElement): ImageSize {
  return {
    width: image.naturalWidth || image.width || UNKNOWN_SIZE.width,
    height: image.naturalHeight || image.height || UNKNOWN_SIZE.height,
  }
}

function readImageSize(source: string): Promise<ImageSize> {
  return new Promise((resolve) => {
    const image = new Image()
    image.decoding = 'async'
    image.onload = () => resolve(readSize(image))
    image.onerror = () => resolve(UNKNOWN_SIZE)
    image.src = loadableAddress(source)
  })
}

async function readVideoSize(source: string): Promise<ImageSize> {
  const video = document.createElement('video')
  video.preload = 'metadata'
  video.muted = true
  let timer: ReturnType<typeof setTimeout> | undefined
  const hasMetadata = await new Promise<boolean>((resolve) => {
    video.onloadedmetadata = () => resolve(true)
    video.onerror = () => resolve(false)
    timer = setTimeout(resolve, VIDEO_METADATA_TIMEOUT_MS, false)
    video.src = loadableAddress(source)
  })
  clearTimeout(timer)
  const size = {
    width: video.videoWidth || UNKNOWN_SIZE.width,
    height: video.videoHeight || UNKNOWN_SIZE.height,
  }
  video.onerror = null
  releaseMedia(video)
  return hasMetadata ? size : UNKNOWN_SIZE
}
