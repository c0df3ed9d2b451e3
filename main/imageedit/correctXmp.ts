import type { PictureSize } from '../../contracts/imageedit/editGeometry'

/** A JPEG's XMP names a second part, of which only programs make use: it doesn't come along. */
const SECOND_PART =
  /\sxmpNote:HasExtendedXMP\s*=\s*["']\w*["']|<xmpNote:HasExtendedXMP>\w*<\/xmpNote:HasExtendedXMP>/g
const SMALL_COPIES = /<((?:xmp|xap):Thumbnails)\b/

/** Rating, keywords and all else of a picture's XMP, with the edited one's size, upright and without small copies. */
export function correctXmp(xmp: string, { width, height }: PictureSize): string {
  const numbers = {
    Orientation: 1,
    ImageWidth: width,
    ImageLength: height,
    PixelXDimension: width,
    PixelYDimension: height,
  }
  return Object.entries(numbers).reduce(
    (text, [name, value]) =>
      text.replace(new RegExp(`(\\b(?:tiff|exif):${name}(?:\\s*=\\s*["']|>))\\d+`, 'g'), `$1${value}`),
    withoutSmallCopies(xmp).replace(SECOND_PART, ''),
  )
}

function withoutSmallCopies(xmp: string): string {
  const start = SMALL_COPIES.exec(xmp)
  const ending = `</${start?.[1]}>`
  const end = xmp.indexOf(ending, start?.index)
  return start && end >= 0 ? xmp.slice(0, start.index) + xmp.slice(end + ending.length) : xmp
}
