// PDF.js looks for its decoders when it loads.
import './decodePhotos'
import 'pdfjs-dist/build/pdf.worker.min.mjs'
