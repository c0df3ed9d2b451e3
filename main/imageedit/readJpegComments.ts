import { open } from 'node:fs/promises'

const RESOLUTION = 0xe0
const RESOLUTION_HEADER = 'JFIF\0'
/** What follows in it is a small copy of the picture, whose size is told by the last two bytes. */
const RESOLUTION_BYTES = 18
const COMMENT = 0xfe
const START_OF_SCAN = 0xda

/** The segments that tell a JPEG's resolution, and what people and cameras have noted down beside its other data. */
export async function readJpegComments(path: string): Promise<Buffer[]> {
  const file = await open(path)
  try {
    const found: Buffer[] = []
    const head = Buffer.alloc(4)
    for (let place = 2; ; ) {
      const { bytesRead } = await file.read(head, 0, head.length, place)
      const [mark, kind] = head
      if (bytesRead < head.length || mark !== 0xff || kind === START_OF_SCAN) return found
      const bytes = head.readUInt16BE(2) + 2
      if (kind === RESOLUTION || kind === COMMENT) {
        const segment = Buffer.alloc(bytes)
        await file.read(segment, 0, bytes, place)
        if (kind === COMMENT) found.push(segment)
        else if (segment.toString('latin1', 4, 9) === RESOLUTION_HEADER) found.unshift(withoutCopy(segment))
      }
      place += bytes
    }
  } finally {
    await file.close()
  }
}

function withoutCopy(segment: Buffer): Buffer {
  const resolution = Buffer.alloc(RESOLUTION_BYTES)
  segment.copy(resolution, 0, 0, RESOLUTION_BYTES - 2)
  resolution.writeUInt16BE(RESOLUTION_BYTES - 2, 2)
  return resolution
}
