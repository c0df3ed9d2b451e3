import { memo, useMemo } from 'react'
import type { CanvasEdge } from '../../canvascore/model/canvasEdge'
import type { CanvasElement } from '../../canvascore/model/canvasElement'
import type { DrawingTheme } from '../../shell/theme/useDrawingTheme'
import { getConnectorPortPositions } from '../camera/connectorGeometry'
import { ConnectorControls } from './ConnectorControls'
import { FlowingConnector } from './FlowingConnector'

export interface CanvasEdgeNodeProps {
  readonly edge: CanvasEdge
  readonly source: CanvasElement
  readonly target: CanvasElement
  readonly isSelected: boolean
  /** It belongs to the element that is being looked at. */
  readonly isHighlighted: boolean
  readonly isDimmed: boolean
  /** It can be chosen and removed. */
  readonly isEditing: boolean
  readonly theme: DrawingTheme
}

/** A relation between two elements. */
export const CanvasEdgeNode = memo(function CanvasEdgeNode({
  edge,
  source,
  target,
  isSelected,
  isHighlighted,
  isDimmed,
  isEditing,
  theme,
}: CanvasEdgeNodeProps) {
  const { from, to } = useMemo(() => getConnectorPortPositions(source, target), [source, target])
  return (
    <>
      <FlowingConnector
        id={edge.id}
        from={from}
        to={to}
        theme={theme}
        relation={edge.relation}
        opacity={0.3}
        isSuggested={edge.state === 'suggested'}
        isHighlighted={isHighlighted || isSelected}
        isDimmed={isDimmed}
        isAnimated={isSelected && edge.state !== 'suggested'}
      />
      {isEditing && (
        <ConnectorControls edge={edge} from={from} to={to} isSelected={isSelected} theme={theme} />
      )}
    </>
  )
})
