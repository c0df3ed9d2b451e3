import { rationMemory } from '../beside/rationMemory'
import 'pdfjs-dist/build/pdf.worker.min.mjs'

/** Bytes for all that the reader unpacks and makes for one page: a few kilobytes can become more than there is memory. */
const MOST_PAGE_BYTES = 1024 * 1024 * 1024

/** Steps, letters among them, in which one page is drawn. The densest maps have some 100,000. */
const MOST_PAGE_STEPS = 500_000

/** What the reader tells the page, a thousand steps at a time. */
interface ReaderMessage {
  readonly chunk?: { readonly argsArray?: readonly unknown[]; readonly lastChunk?: boolean }
}

let stepsLeft = 0

// With it, the reader unpacks all parts of a page at once. Without it, it does so itself, one after the other, and only
// in the room that it gets.
Object.assign(self, { DecompressionStream: undefined })

self.addEventListener('message', ({ data }) => {
  if (data?.action !== 'GetOperatorList' && data?.action !== 'GetTextContent') return
  rationMemory(MOST_PAGE_BYTES)
  stepsLeft = MOST_PAGE_STEPS
})

// The page keeps every step. When there are too many, the reader hears of a failure, and ends the page there.
const tell: (message: unknown, transfer?: Transferable[]) => void = self.postMessage.bind(self) as never
const tellWithin = (message: ReaderMessage, transfer: Transferable[]) => {
  const { chunk } = message
  stepsLeft -= chunk?.argsArray?.reduce<number>((sum, step) => sum + 1 + countLetters(step), 0) ?? 0
  if (stepsLeft >= 0 || !chunk?.argsArray) return tell(message, transfer)
  if (!chunk.lastChunk) throw new RangeError('The page has too many steps.')
  tell({ ...message, chunk: { ...chunk, fnArray: [], argsArray: [], length: 0 } })
}
Object.assign(self, { postMessage: tellWithin })

function countLetters(step: unknown): number {
  const [letters] = Array.isArray(step) ? step : []
  return Array.isArray(letters) ? letters.length : 0
}
