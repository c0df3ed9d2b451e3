import { initializeCanvas, type PixelData, readPsd } from 'ag-psd'
import type { Sharp } from 'sharp'
import type { ImageDimensions } from './imageDimensions'
import { openPicture } from './openPicture'

initializeCanvas(
  () => {
    throw new Error('Documents are read without a canvas')
  },
  (width, height) => ({ width, height, data: new Uint8ClampedArray(width * height * 4) }) as ImageData,
)

/** The whole picture of a Photoshop document, as it was saved beside its layers. */
export function decodePsd(bytes: Buffer, expected: ImageDimensions): Sharp {
  const { width, height, imageData } = readPsd(bytes, {
    useImageData: true,
    skipLayerImageData: true,
    skipThumbnail: true,
    skipLinkedFilesData: true,
    imageResourcesWhitelist: [],
  })
  if (width !== expected.width || height !== expected.height) throw new Error('PSD 尺寸校验失败')
  if (imageData?.data.length !== width * height * 4) throw new Error('PSD 合成数据不完整')
  const pixels = toEightBits(imageData.data)
  return openPicture(Buffer.from(pixels.buffer, pixels.byteOffset, pixels.byteLength), {
    raw: { width, height, channels: 4 },
  })
}

function toEightBits(pixels: PixelData['data']): Uint8ClampedArray | Uint8Array {
  if (pixels instanceof Uint16Array) return convert(pixels, (value) => value >> 8)
  // Such documents hold amounts of light; the eye, and every other format, sees them as brightness.
  if (pixels instanceof Float32Array) {
    return convert(
      pixels,
      (value, index) => (index % 4 === 3 ? value : Math.max(value, 0) ** (1 / 2.2)) * 255,
    )
  }
  return pixels
}

function convert(values: ArrayLike<number>, toByte: (value: number, index: number) => number) {
  const bytes = new Uint8ClampedArray(values.length)
  for (let index = 0; index < values.length; index++) bytes[index] = toByte(values[index] as number, index)
  return bytes
}
