import { fileExtension, getAssetKindSource } from '../../canvascore/organize/fileKinds'
import { useCanvasNodePreview } from '../../canvascore/previews/useCanvasNodePreview'
import { CellContent } from './CellContent'
import type { ContentRendererProps } from './ContentRendererProps'

/** A text to read. */
export function TextRenderer(props: ContentRendererProps) {
  const { element } = props
  // Its card finds out whether it is a figure, which is then shown in place of the text.
  useCanvasNodePreview(element, fileExtension(getAssetKindSource(element)) === 'json')
  return <CellContent {...props} program="showText" isImmersive />
}
