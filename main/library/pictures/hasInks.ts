import { listJpegSegments } from './listJpegSegments'

/** Where the size and the number of colours are told, for each way of packing; three of these kinds tell other things. */
const FRAMES = [0xc0, 0xcf] as const
const NO_FRAMES = [0xc4, 0xc8, 0xcc]
const INKS = 4

/** Whether a JPEG is made of inks: a page would show them in colours that no print has, or with pale shadows. */
export async function hasInks(path: string): Promise<boolean> {
  for await (const { kind, read } of listJpegSegments(path)) {
    const isFrame = kind >= FRAMES[0] && kind <= FRAMES[1] && !NO_FRAMES.includes(kind)
    if (isFrame) return (await read())[9] === INKS
  }
  return false
}
