import type { PDFDocumentLoadingTask, PDFWorker } from 'pdfjs-dist'
import { loadableAddress } from '../../../contracts/wire/loadableAddress'

export interface PdfRenderer {
  /** Whoever opens a document has to destroy the answer. */
  open(address: string): PDFDocumentLoadingTask
}

let renderer: Promise<PdfRenderer> | undefined

/** The reader of PDF files, loaded when the first one is shown. All documents share one worker. */
export function loadPdfRenderer(): Promise<PdfRenderer> {
  renderer ??= load().catch((error) => {
    renderer = undefined
    throw error
  })
  return renderer
}

async function load(): Promise<PdfRenderer> {
  const [library, { default: workerSrc }] = await Promise.all([
    import('pdfjs-dist'),
    import('pdfjs-dist/build/pdf.worker.min.mjs?url'),
  ])
  library.GlobalWorkerOptions.workerSrc = workerSrc
  let worker: PDFWorker | undefined
  // The build copies these folders there. The worker fetches from them itself, so it needs whole addresses.
  const folder = new URL(`/pdfjs-${library.version}/`, location.origin).href
  return {
    open(address) {
      if (!worker || worker.destroyed) worker = new library.PDFWorker()
      return library.getDocument({
        url: new URL(loadableAddress(address), location.origin).href,
        worker,
        useWorkerFetch: true,
        cMapUrl: `${folder}cmaps/`,
        cMapPacked: true,
        standardFontDataUrl: `${folder}standard_fonts/`,
        wasmUrl: `${folder}wasm/`,
        iccUrl: `${folder}iccs/`,
        isEvalSupported: false,
        // Only what is looked at is read: a document can be as large as a film.
        disableAutoFetch: true,
      })
    },
  }
}
