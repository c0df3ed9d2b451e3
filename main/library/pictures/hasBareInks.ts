import { listJpegSegments } from './listJpegSegments'

const PROFILE = 0xe2
const PROFILE_HEADER = 'ICC_PROFILE'
/** Where the size and the number of colours are told, for each way of packing; three of these kinds tell other things. */
const FRAMES = [0xc0, 0xcf] as const
const NO_FRAMES = [0xc4, 0xc8, 0xcc]
const INKS = 4

/** Whether a JPEG is made of inks without saying which: a page would show them in colours that no print has. */
export async function hasBareInks(path: string): Promise<boolean> {
  for await (const { kind, read } of listJpegSegments(path)) {
    const isFrame = kind >= FRAMES[0] && kind <= FRAMES[1] && !NO_FRAMES.includes(kind)
    if (isFrame) return (await read())[9] === INKS
    if (kind === PROFILE && (await read()).toString('latin1', 4, 15) === PROFILE_HEADER) return false
  }
  return false
}
