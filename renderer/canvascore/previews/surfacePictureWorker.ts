export interface SurfacePictureRequest {
  readonly file: Blob
  /** Where graphics cards look for the first row. */
  readonly isUpsideDown: boolean
  /** Longest side of the answer, in pixels. */
  readonly mostPixels: number
}

/** Decodes pictures for surfaces where it holds nobody up. Answers null for one that can't be decoded. */
self.onmessage = async ({ data, ports: [asker] }: MessageEvent<SurfacePictureRequest>) => {
  const picture = await decode(data).catch(() => null)
  asker?.postMessage(picture, picture ? [picture] : [])
}

async function decode({ file, isUpsideDown, mostPixels }: SurfacePictureRequest): Promise<ImageBitmap> {
  // Colours beneath transparent pixels count: not every surface is transparent where its picture is.
  const asItIs = { premultiplyAlpha: 'none', colorSpaceConversion: 'none' } as const
  const whole = await createImageBitmap(file, {
    ...asItIs,
    imageOrientation: isUpsideDown ? 'flipY' : 'none',
  })
  const scale = mostPixels / Math.max(whole.width, whole.height)
  if (scale >= 1) return whole
  const [resizeWidth, resizeHeight] = [whole.width, whole.height].map((side) => Math.ceil(side * scale))
  return createImageBitmap(whole, { ...asItIs, resizeWidth, resizeHeight, resizeQuality: 'medium' })
}
