import 'pdfjs-dist/build/pdf.worker.min.mjs'

/** Bytes to which the parts of one page may unpack: a few kilobytes can become more than there is memory. */
const MOST_PAGE_BYTES = 512 * 1024 * 1024

/** Tells the page, whose questions to the reader stay without an answer. */
export type GivenUp = 'given up'

const Unpacking = DecompressionStream
let bytes = 0
let lastUnpacking: Promise<unknown> = Promise.resolve()

/**
 * The reader unpacks all parts of a page at once, and whole. Here they take turns, so that they can be counted before
 * they fill the memory. Too many end the reader: it would try other ways.
 */
class LimitedUnpacking {
  readonly writable: WritableStream
  readonly readable: ReadableStream

  constructor(format: CompressionFormat) {
    const turn = lastUnpacking
    const waiting = new TransformStream({ start: () => turn })
    const counting = new TransformStream<Uint8Array, Uint8Array>({
      transform(part, next) {
        bytes += part.length
        if (bytes > MOST_PAGE_BYTES) {
          self.postMessage('given up' satisfies GivenUp)
          self.close()
        }
        next.enqueue(part)
      },
    })
    this.writable = waiting.writable
    this.readable = counting.readable
    lastUnpacking = waiting.readable
      .pipeThrough(new Unpacking(format))
      .pipeTo(counting.writable)
      .catch(() => {})
  }
}
Object.assign(self, { DecompressionStream: LimitedUnpacking })

self.addEventListener('message', ({ data }) => {
  if (data?.action === 'GetOperatorList') bytes = 0
})
