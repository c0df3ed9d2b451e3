import type { DecodedPicture, PictureAnswer, PictureQuestion } from './decodePictureWorker'
import type { PaletteEntry } from './pictureCaches'

let worker: Worker | undefined
let lastId = 0
const waiting = new Map<number, (answer: Omit<PictureAnswer, 'id'>) => void>()

/**
 * Loads and decodes a picture beside the page's thread. An image element would be decoded on it, and each time anew when
 * it is drawn on a canvas. Nothing for a vector picture, which only an image element can draw.
 */
export async function decodePicture(address: string): Promise<DecodedPicture | undefined> {
  return (await ask({ address })).decoded
}

/** So many of a picture's colours, read beside the page's thread. Nothing for a vector picture. */
export async function decodePalette(
  address: string,
  colorCount: number,
): Promise<readonly PaletteEntry[] | undefined> {
  return (await ask({ address, colorCount })).palette
}

/** Spares the first pictures the wait for the worker. */
export function prepareDecoding(): void {
  worker ??= startWorker()
}

async function ask(question: Omit<PictureQuestion, 'id'>): Promise<Omit<PictureAnswer, 'id'>> {
  const answer = await new Promise<Omit<PictureAnswer, 'id'>>((resolve) => {
    lastId += 1
    waiting.set(lastId, resolve)
    worker ??= startWorker()
    worker.postMessage({ ...question, id: lastId } satisfies PictureQuestion)
  })
  if (answer.hasFailed) throw new Error('The picture could not be decoded.')
  return answer
}

function startWorker(): Worker {
  const started = new Worker(new URL('./decodePictureWorker.ts', import.meta.url), { type: 'module' })
  started.onmessage = ({ data: { id, ...answer } }: MessageEvent<PictureAnswer>) => {
    waiting.get(id)?.(answer)
    waiting.delete(id)
  }
  started.onerror = () => {
    worker = undefined
    for (const fail of waiting.values()) fail({ hasFailed: true })
    waiting.clear()
  }
  return started
}
