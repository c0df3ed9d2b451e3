import { loadPdfRenderer } from '../../canvascore/previews/loadPdfRenderer'
import type { CellHost } from '../../shell/cells/CellHost'
import type { ShowContentInput } from './contentMessages'
import { PdfDocument } from './PdfDocument'
import { showBy } from './showContent'

void loadPdfRenderer()

/** What `showContent` does, for PDF files alone: it comes in one piece with their reader. */
export async function showPdf(input: unknown, host: CellHost): Promise<void> {
  await showBy(PdfDocument, input as ShowContentInput, host)
}
