import { createImagePlaceholder, drawReduced, isSmallPicture } from './drawReduced'
import type { Picture } from './pictureCaches'

export interface DecodedPicture {
  readonly picture: Picture
  /** One pixel in the picture's colour. */
  readonly placeholder: Picture
}

export interface PictureAnswer {
  readonly address: string
  /** Nothing for a vector picture, which only a page can draw; null for one that can't be loaded. */
  readonly decoded?: DecodedPicture | null
}

/** Loads pictures and makes them ready to be drawn, where nobody is held up by it. */
self.onmessage = async ({ data: address }: MessageEvent<string>) => {
  const decoded = await decodePicture(address).catch(() => null)
  const answer: PictureAnswer = { address, decoded }
  self.postMessage(answer, { transfer: decoded ? [decoded.picture, decoded.placeholder] : [] })
}

async function decodePicture(address: string): Promise<DecodedPicture | undefined> {
  const response = await fetch(address)
  if (!response.ok) return Promise.reject(response.status)
  const blob = await response.blob()
  if (blob.type.startsWith('image/svg')) return undefined
  const whole = await createImageBitmap(blob)
  const picture = isSmallPicture(whole) ? whole : drawReduced(whole, whole)
  return { picture, placeholder: createImagePlaceholder(picture) }
}
