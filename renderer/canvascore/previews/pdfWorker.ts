import 'pdfjs-dist/build/pdf.worker.min.mjs'

/** Bytes to which the parts of one page may unpack: a few kilobytes can become more than there is memory. */
const MOST_PAGE_BYTES = 512 * 1024 * 1024

const Unpacking = DecompressionStream
let bytes = 0

/** The reader unpacks all parts of a page at once, and whole. One that can't be held ends it: it would try other ways. */
class LimitedUnpacking {
  readonly writable: WritableStream
  readonly readable: ReadableStream

  constructor(format: CompressionFormat) {
    const { writable, readable } = new Unpacking(format)
    const counting = new TransformStream<Uint8Array, Uint8Array>({
      transform(part, next) {
        bytes += part.length
        if (bytes > MOST_PAGE_BYTES) self.close()
        next.enqueue(part)
      },
    })
    this.writable = writable
    this.readable = readable.pipeThrough(counting)
  }
}
Object.assign(self, { DecompressionStream: LimitedUnpacking })

self.addEventListener('message', ({ data }) => {
  if (data?.action === 'GetOperatorList') bytes = 0
})
