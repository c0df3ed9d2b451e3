import type { PictureSize } from '../../contracts/imageedit/editGeometry'
import { readTiff } from '../library/pictures/readTiff'

/** Not in every format. */
const HEADER = 'Exif\0\0'

const ORIENTATION = 0x0112
const EXIF_DIRECTORY = 0x8769
const PIXEL_WIDTH = 0xa002
const PIXEL_HEIGHT = 0xa003
const THUMBNAIL_OFFSET = 0x0201
const THUMBNAIL_LENGTH = 0x0202

/**
 * The data with the edited picture's size, upright; null for data that can't be read. The small copy of the earlier
 * picture is wiped: it would still show what was cut off.
 */
export function correctExif(sourceExif: Buffer, { width, height }: PictureSize): Buffer | null {
  const exif = Buffer.from(sourceExif)
  const tiff = exif.subarray(exif.toString('latin1', 0, HEADER.length) === HEADER ? HEADER.length : 0)
  const { isLittle, isShort, read32, readDirectory } = readTiff(tiff)
  const write32 = (value: number, place: number) =>
    isLittle ? tiff.writeUInt32LE(value, place) : tiff.writeUInt32BE(value, place)
  const writeNumber = (value: number, place: number | undefined) => {
    if (place === undefined) return
    if (!isShort(place)) write32(value, place)
    else if (isLittle) tiff.writeUInt16LE(value, place)
    else tiff.writeUInt16BE(value, place)
  }

  try {
    const main = readDirectory(read32(4))
    writeNumber(1, main.values.get(ORIENTATION))
    const details = main.values.get(EXIF_DIRECTORY)
    if (details !== undefined) {
      const { values } = readDirectory(read32(details))
      writeNumber(width, values.get(PIXEL_WIDTH))
      writeNumber(height, values.get(PIXEL_HEIGHT))
    }
    if (read32(main.next) !== 0) {
      const { values } = readDirectory(read32(main.next))
      const [offset, length] = [THUMBNAIL_OFFSET, THUMBNAIL_LENGTH].map((tag) => values.get(tag))
      if (offset && length)
        tiff.fill(0, read32(offset), Math.min(tiff.length, read32(offset) + read32(length)))
      write32(0, main.next)
    }
    return exif
  } catch {
    // Numbers that point outside: no program can read such data.
    return null
  }
}
