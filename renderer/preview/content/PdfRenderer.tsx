import { CellContent } from '../cells/CellContent'
import type { ContentRendererProps } from './ContentRendererProps'

/** The pages of a document, one below the other. */
export function PdfRenderer(props: ContentRendererProps) {
  return <CellContent {...props} content="pdf" isImmersive={false} />
}
