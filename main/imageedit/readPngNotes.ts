import type { Metadata } from 'sharp'
import { listChunks } from './listChunks'

const TEXTS = ['tEXt', 'zTXt', 'iTXt']
const XMP = 'XML:com.adobe.xmp'
/** Of all texts of a picture; those of programs that keep their whole work there have a few megabytes. */
const MAX_BYTES = 32_000_000

export interface PngNotes {
  readonly texts: readonly Buffer[]
  /** What the camera has told behind the pixels, where the image library doesn't look. */
  readonly exif: Buffer | null
}

/**
 * What people and programs have written into a PNG, without what an edited one has in another place. The image library
 * takes all letters for Latin ones, and passes texts on only with pixels that it has read itself.
 */
export async function readPngNotes(
  path: string,
  { exif, xmp }: Metadata,
  isConverted: boolean,
): Promise<PngNotes> {
  const repeated: string[] = []
  if (exif) repeated.push('Raw profile type exif', 'Raw profile type APP1')
  if (xmp) repeated.push(XMP, 'Raw profile type xmp')
  if (isConverted) repeated.push('Raw profile type icc', 'Raw profile type icm')
  const texts: Buffer[] = []
  let lateExif: Buffer | null = null
  let bytesLeft = MAX_BYTES
  for await (const { name, bytes, read } of listChunks(path, 'png')) {
    const isLateExif = name === 'eXIf' && !exif
    if ((!isText(name) && !isLateExif) || bytes > bytesLeft) continue
    const chunk = await read()
    if (chunk.length < bytes) break
    bytesLeft -= bytes
    if (isLateExif) lateExif = chunk.subarray(8, -4)
    else if (!repeated.includes(readKeyword(chunk))) texts.push(chunk)
  }
  return { texts, exif: lateExif }
}

export function isText(name: string): boolean {
  return TEXTS.includes(name)
}

export function isXmp(chunk: Buffer): boolean {
  return readKeyword(chunk) === XMP
}

function readKeyword(chunk: Buffer): string {
  return chunk.toString('latin1', 8, chunk.indexOf(0, 8))
}
