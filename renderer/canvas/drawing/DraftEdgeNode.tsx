import { useStore } from '../../shell/store/createStore'
import type { DrawingTheme } from '../../shell/theme/useDrawingTheme'
import { canvasDocument } from '../document/canvasDocument'
import { FlowingConnector } from './FlowingConnector'

/** The connector that is being drawn. */
export function DraftEdgeNode({ theme }: { readonly theme: DrawingTheme }) {
  const draftEdge = useStore(canvasDocument, (document) => document.draftEdge)
  return (
    draftEdge && (
      <FlowingConnector from={draftEdge.from} to={draftEdge.to} opacity={0.72} isAnimated theme={theme} />
    )
  )
}
