// PDF.js looks for its decoders when it loads.
import './decodeLargePhotos'
import 'pdfjs-dist/build/pdf.worker.min.mjs'
