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

const PRIMARY_COLORS = 0x013f
const COLOR_SPACE = 0xa001
const COMMON_RULES = 0xa005
const RULES_NAME = 0x0001
/** What cameras say of pictures in sRGB: the colour space's number, its rules, and its primary colours in hundredths. */
const SRGB = { space: 1, rules: 'R98', primaries: [64, 33, 30, 60, 15, 6] }

/**
 * The data with the edited picture's size, upright, and with its colours if they have been brought into sRGB; null for
 * data that can't be read. The small copy of the earlier picture is wiped: it would still show what was cut off.
 */
export function correctExif(
  sourceExif: Buffer,
  { width, height }: PictureSize,
  isConverted: boolean,
): Buffer | null {
  const hasHeader = sourceExif.toString('latin1', 0, HEADER.length) === HEADER
  const tiff = Buffer.from(sourceExif.subarray(hasHeader ? HEADER.length : 0))
  const { isLittle, isShort, read32, readDirectory } = readTiff(tiff)
  const write32 = (value: number, place: number) =>
    isLittle ? tiff.writeUInt32LE(value, place) : tiff.writeUInt32BE(value, place)
  const writeNumber = (value: number, place: number | undefined) => {
    if (place === undefined) return
    if (!isShort(place)) write32(value, place)
    else if (isLittle) tiff.writeUInt16LE(value, place)
    else tiff.writeUInt16BE(value, place)
  }
  const findRulesName = (directory: number) => {
    try {
      return readDirectory(directory).values.get(RULES_NAME)
    } catch {
      // Cameras and programs leave pointers to rules that aren't there: then nothing says anything wrong.
      return undefined
    }
  }

  try {
    const main = readDirectory(read32(4))
    writeNumber(1, main.values.get(ORIENTATION))
    const details = main.values.get(EXIF_DIRECTORY)
    if (details !== undefined) {
      const { values } = readDirectory(read32(details))
      writeNumber(width, values.get(PIXEL_WIDTH))
      writeNumber(height, values.get(PIXEL_HEIGHT))
      if (isConverted) writeNumber(SRGB.space, values.get(COLOR_SPACE))
      const rules = values.get(COMMON_RULES)
      const name = rules === undefined ? undefined : findRulesName(read32(rules))
      if (isConverted && name !== undefined) tiff.write(SRGB.rules, name)
    }
    const primaries = main.values.get(PRIMARY_COLORS)
    if (isConverted && primaries !== undefined) {
      for (const [index, hundredths] of SRGB.primaries.entries()) {
        write32(hundredths, read32(primaries) + index * 8)
        write32(100, read32(primaries) + index * 8 + 4)
      }
    }
    if (read32(main.next) !== 0) {
      const { values } = readDirectory(read32(main.next))
      const [offset, length] = [THUMBNAIL_OFFSET, THUMBNAIL_LENGTH].map((tag) => values.get(tag))
      if (offset && length)
        tiff.fill(0, read32(offset), Math.min(tiff.length, read32(offset) + read32(length)))
      write32(0, main.next)
    }
    return tiff
  } catch {
    // Numbers that point outside: no program can read such data.
    return null
  }
}
