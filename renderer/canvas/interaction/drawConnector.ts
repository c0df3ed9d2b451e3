import type { CanvasEdge } from '../../canvascore/model/canvasEdge'
import { createCanvasEdge } from '../../canvascore/model/canvasEdge'
import type { CanvasElement, CanvasImageElement } from '../../canvascore/model/canvasElement'
import { getCanvasRelationDefinition } from '../../canvascore/relations/relationDefinitions'
import { getOutputPortPosition, isPointInsideElement } from '../camera/connectorGeometry'
import type { Point } from '../camera/viewportGeometry'
import { canvasDocument, commitCanvas, setDraftEdge, setSelectedEdgeId } from '../document/canvasDocument'

export function beginConnector(source: CanvasImageElement): void {
  const from = getOutputPortPosition(source)
  setDraftEdge({ sourceId: source.id, from, to: from })
  setSelectedEdgeId(null)
}

export function moveConnector(to: Point): void {
  const { draftEdge } = canvasDocument.getState()
  if (draftEdge) setDraftEdge({ ...draftEdge, to })
}

/** Connects the source with the image under the connector's end. Answers the new relation, if there is one. */
export function finishConnector(): CanvasEdge | undefined {
  const { draftEdge, elements, edges } = canvasDocument.getState()
  setDraftEdge(null)
  const source = elements.find(({ id }) => id === draftEdge?.sourceId)
  const target = draftEdge && findTarget(draftEdge.to, draftEdge.sourceId, elements)
  if (source?.kind !== 'image' || !target) return undefined
  const joining = edges.filter((edge) => joins(edge, source.id, target.id))
  if (joining.some(({ state }) => state !== 'suggested')) return undefined
  const edge = createCanvasEdge({
    sourceId: source.id,
    targetId: target.id,
    state: 'confirmed',
    inferredBy: 'manual',
  })
  commitCanvas({ edges: [...edges.filter((other) => !joining.includes(other)), edge] })
  return edge
}

function findTarget(
  point: Point,
  sourceId: string,
  elements: readonly CanvasElement[],
): CanvasElement | undefined {
  return elements.find(
    (element) => element.kind === 'image' && element.id !== sourceId && isPointInsideElement(point, element),
  )
}

/** Answers whether a relation joins two elements, in this direction or, where it has none, in either. */
function joins({ sourceId, targetId, relation }: CanvasEdge, source: string, target: string): boolean {
  if (sourceId === source && targetId === target) return true
  return sourceId === target && targetId === source && !getCanvasRelationDefinition(relation).directional
}
