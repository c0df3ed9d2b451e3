import { crc32 } from 'node:zlib'
import { chunkLayouts } from './listChunks'

const HEADER = 'Exif\0\0'

/** Makes the chunk that holds the data in files of each format. */
const makeChunk = {
  png(data: Buffer): Buffer {
    const chunk = Buffer.concat([Buffer.alloc(4), Buffer.from('eXIf'), data, Buffer.alloc(4)])
    chunk.writeUInt32BE(data.length)
    chunk.writeUInt32BE(crc32(chunk.subarray(4, -4)), chunk.length - 4)
    return chunk
  },
  webp(data: Buffer): Buffer {
    const chunk = Buffer.concat([Buffer.from('EXIF'), Buffer.alloc(4), data, Buffer.alloc(data.length % 2)])
    chunk.writeUInt32LE(data.length, 4)
    return chunk
  },
}

/** Puts data in the place of what the image library has written: it takes only single texts. */
export function replaceExif(picture: Buffer, format: keyof typeof makeChunk, exif: Buffer): Buffer {
  const data = exif.toString('latin1', 0, HEADER.length) === HEADER ? exif.subarray(HEADER.length) : exif
  const { start, read } = chunkLayouts[format]
  const parts = [picture.subarray(0, start)]
  for (let place = start; place + 8 <= picture.length; ) {
    const { name, bytes } = read(picture.subarray(place, place + 8))
    parts.push(
      name.toLowerCase() === 'exif' ? makeChunk[format](data) : picture.subarray(place, place + bytes),
    )
    place += bytes
  }
  const replaced = Buffer.concat(parts)
  // The whole file's length.
  if (format === 'webp') replaced.writeUInt32LE(replaced.length - 8, 4)
  return replaced
}
