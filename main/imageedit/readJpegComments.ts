import { listJpegSegments } from '../library/pictures/listJpegSegments'

const RESOLUTION = 0xe0
const RESOLUTION_HEADER = 'JFIF\0'
/** What follows in it is a small copy of the picture, whose size is told by the last two bytes. */
const RESOLUTION_BYTES = 18
const COMMENT = 0xfe

/** The segments that tell a JPEG's resolution, and what people and cameras have noted down beside its other data. */
export async function readJpegComments(path: string): Promise<Buffer[]> {
  const found: Buffer[] = []
  for await (const { kind, read } of listJpegSegments(path)) {
    if (kind !== RESOLUTION && kind !== COMMENT) continue
    const segment = await read()
    if (kind === COMMENT) found.push(segment)
    else if (segment.toString('latin1', 4, 9) === RESOLUTION_HEADER) found.unshift(withoutCopy(segment))
  }
  return found
}

function withoutCopy(segment: Buffer): Buffer {
  const resolution = Buffer.alloc(RESOLUTION_BYTES)
  segment.copy(resolution, 0, 0, RESOLUTION_BYTES - 2)
  resolution.writeUInt16BE(RESOLUTION_BYTES - 2, 2)
  return resolution
}
