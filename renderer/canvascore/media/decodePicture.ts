import type { DecodedPicture, PictureAnswer } from './decodePictureWorker'

let worker: Worker | undefined
const waiting = new Map<string, (decoded: PictureAnswer['decoded']) => void>()

/**
 * Loads and decodes a picture beside the page's thread. An image element would be decoded on it, and each time anew when
 * it is drawn on a canvas. Nothing for a vector picture, which only an image element can draw.
 */
export async function decodePicture(address: string): Promise<DecodedPicture | undefined> {
  const decoded = await new Promise<PictureAnswer['decoded']>((resolve) => {
    waiting.set(address, resolve)
    worker ??= startWorker()
    worker.postMessage(address)
  })
  if (decoded === null) throw new Error('The picture could not be decoded.')
  return decoded
}

/** Spares the first pictures the wait for the worker. */
export function prepareDecoding(): void {
  worker ??= startWorker()
}

function startWorker(): Worker {
  const started = new Worker(new URL('./decodePictureWorker.ts', import.meta.url), { type: 'module' })
  started.onmessage = ({ data: { address, decoded } }: MessageEvent<PictureAnswer>) => {
    waiting.get(address)?.(decoded)
    waiting.delete(address)
  }
  started.onerror = () => {
    worker = undefined
    for (const fail of waiting.values()) fail(null)
    waiting.clear()
  }
  return started
}
