import type { Sharp } from 'sharp'
import { UserError } from '../../contracts/language/UserError'

/** Sets the format of the source, by its extension. Colours that a JPEG holds in full stay so. */
export function encodeCroppedImage(image: Sharp, extension: string, chromaSubsampling?: string): Sharp {
  switch (extension) {
    case '.jpg':
    case '.jpeg':
      return image.jpeg({
        quality: 92,
        chromaSubsampling: chromaSubsampling?.startsWith('4:4:4') ? '4:4:4' : '4:2:0',
      })
    case '.png':
      return image.png({ compressionLevel: 6 })
    case '.webp':
      return image.webp({ quality: 92, effort: 4 })
    case '.tif':
    case '.tiff':
      return image.tiff({ quality: 92, compression: 'lzw' })
    default:
      throw new UserError('当前图片格式暂不支持裁剪')
  }
}
