import type { Sharp } from 'sharp'
import { UserError } from '../../contracts/language/UserError'

/** How exactly the source holds its colours. */
export interface SourceQuality {
  readonly chromaSubsampling?: string
  /** Of a WebP, which may be one or the other. */
  readonly isLossless: boolean
}

/** Sets the format of the source, by its extension. What it holds in full stays so. */
export function encodeCroppedImage(image: Sharp, extension: string, source: SourceQuality): Sharp {
  switch (extension) {
    case '.jpg':
    case '.jpeg':
      return image.jpeg({
        quality: 92,
        chromaSubsampling: source.chromaSubsampling?.startsWith('4:4:4') ? '4:4:4' : '4:2:0',
      })
    case '.png':
      return image.png({ compressionLevel: 6 })
    case '.webp':
      // More effort takes three times as long and saves a thirtieth.
      if (source.isLossless) return image.webp({ lossless: true, exact: true, effort: 1, quality: 20 })
      return image.webp({ quality: 92, effort: 4 })
    case '.tif':
    case '.tiff':
      return image.tiff({ quality: 92, compression: 'lzw' })
    default:
      throw new UserError('当前图片格式暂不支持裁剪')
  }
}
