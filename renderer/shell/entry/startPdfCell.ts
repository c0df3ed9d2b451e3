import { startPdfWorkerAhead } from '../../canvascore/previews/pdfWorkers'
import { answerHost } from '../cells/answerHost'

// Somebody steps through PDF files and waits. The worker takes longest, and all else is loaded meanwhile.
startPdfWorkerAhead()
const program = import('../../preview/cells/showPdf')
answerHost(async () => (await program).showPdf)
