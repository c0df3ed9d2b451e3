/**
 * The numbers of TIFF data, as cameras put them into their pictures. Whatever lies outside throws: anybody may have
 * written them.
 */
export function readTiff(tiff: Buffer) {
  const isLittle = tiff.toString('latin1', 0, 2) === 'II'
  const read16 = (place: number) => (isLittle ? tiff.readUInt16LE(place) : tiff.readUInt16BE(place))
  const read32 = (place: number) => (isLittle ? tiff.readUInt32LE(place) : tiff.readUInt32BE(place))
  /** Such a number lies in the first half of its place. */
  const isShort = (place: number) => read16(place - 6) === 3
  return {
    isLittle,
    isShort,
    read16,
    read32,
    /** Of an entry that is missing it throws as well. */
    readNumber: (place = -1) => (isShort(place) ? read16(place) : read32(place)),
    /** Where the value of each entry lies, by its tag, and behind them all where the next directory is told. */
    readDirectory(directory: number) {
      const next = directory + 2 + read16(directory) * 12
      const values = new Map<number, number>()
      for (let entry = directory + 2; entry < next; entry += 12) values.set(read16(entry), entry + 8)
      return { values, next }
    },
  }
}
