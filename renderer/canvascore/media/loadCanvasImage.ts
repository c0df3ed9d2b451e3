import { UserError } from '../../../contracts/language/UserError'
import { loadableAddress } from '../../../contracts/wire/loadableAddress'
import { decodePicture } from './decodePicture'
import type { DecodedPicture } from './decodePictureWorker'
import { createImagePlaceholder, drawReduced } from './drawReduced'
import { loadVideoFrame } from './loadVideoFrame'
import { isVideoSource } from './mediaSources'
import { cacheImage, getCachedImage, type Picture } from './pictureCaches'

/** What people look at is urgent and overtakes what only waits, such as the reading of colours. */
export type ImageLoadPriority = 'normal' | 'urgent'

interface ImageLoad {
  readonly source: string
  priority: ImageLoadPriority
  readonly request: Promise<Picture>
  readonly start: () => Promise<void>
  readonly cancel: () => void
}

const MAX_CONCURRENT_IMAGE_LOADS = 8
const UNKNOWN_SIZE = { width: 420, height: 320 }

/** Waiting and running loads. All who ask for one source share one load. */
const loads = new Map<string, ImageLoad>()
/** Urgent loads first; within a priority, first come, first served. */
const waiting: ImageLoad[] = []
let running = 0
const consumers = new Map<string, number>()

/**
 * Loads a picture, or a frame of a video, at most 1024 pixels on its longer side. Call `retainImageLoad` before,
 * and release it once the answer is there or nobody waits for it any more.
 */
export function loadCanvasImage(source: string, priority: ImageLoadPriority = 'normal'): Promise<Picture> {
  const cached = getCachedImage(source)
  if (cached) return Promise.resolve(cached)
  const known = loads.get(source)
  if (known) {
    if (priority === 'urgent' && known.priority === 'normal' && dequeue(known)) enqueue(known, priority)
    return known.request
  }
  const load = createLoad(source, priority)
  loads.set(source, load)
  enqueue(load, priority)
  startLoads()
  return load.request
}

/** Counts a consumer of a source. A load that still waits is dropped when its last consumer is released. */
export function retainImageLoad(source: string): () => void {
  consumers.set(source, (consumers.get(source) ?? 0) + 1)
  let isHeld = true
  return () => {
    if (!isHeld) return
    isHeld = false
    const others = (consumers.get(source) ?? 1) - 1
    if (others > 0) {
      consumers.set(source, others)
      return
    }
    consumers.delete(source)
    const load = loads.get(source)
    if (!load || !dequeue(load)) return
    loads.delete(source)
    load.cancel()
  }
}

function createLoad(source: string, priority: ImageLoadPriority): ImageLoad {
  let [start, cancel] = [async () => {}, () => {}]
  const request = new Promise<Picture>((resolve, reject) => {
    start = () => loadPicture(source).then(resolve, reject)
    cancel = () => reject(new UserError('图片加载已取消'))
  })
  return { source, priority, request, start, cancel }
}

function startLoads() {
  while (running < MAX_CONCURRENT_IMAGE_LOADS) {
    const load = waiting.shift()
    if (!load) return
    running += 1
    load.start().then(() => {
      running -= 1
      loads.delete(load.source)
      startLoads()
    })
  }
}

async function loadPicture(source: string): Promise<Picture> {
  if (isVideoSource(source)) return loadVideoFrame(source)
  try {
    const decoded = (await decodePicture(loadableAddress(source))) ?? (await drawVectorPicture(source))
    cacheImage(source, decoded.picture, decoded.placeholder)
    return decoded.picture
  } catch {
    throw new UserError('图片加载失败')
  }
}

async function drawVectorPicture(source: string): Promise<DecodedPicture> {
  const image = new Image()
  // Without this the page could show the picture, but not read its colours.
  image.crossOrigin = 'anonymous'
  image.src = loadableAddress(source)
  await image.decode()
  // One that names no size of its own, as some drawings do, has that at which the page would show it.
  const picture = drawReduced(image, {
    width: image.naturalWidth || image.width || UNKNOWN_SIZE.width,
    height: image.naturalHeight || image.height || UNKNOWN_SIZE.height,
  })
  return { picture, placeholder: createImagePlaceholder(picture) }
}

function enqueue(load: ImageLoad, priority: ImageLoadPriority) {
  load.priority = priority
  const firstNormal = waiting.findIndex((other) => other.priority === 'normal')
  const place = priority === 'normal' || firstNormal < 0 ? waiting.length : firstNormal
  waiting.splice(place, 0, load)
}

/** Answers whether the load was still waiting. */
function dequeue(load: ImageLoad): boolean {
  const place = waiting.indexOf(load)
  if (place >= 0) waiting.splice(place, 1)
  return place >= 0
}
