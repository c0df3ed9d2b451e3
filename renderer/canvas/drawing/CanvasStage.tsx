import type { Layer as LayerNode } from 'konva/lib/Layer'
import { useLayoutEffect, useMemo, useRef } from 'react'
import { Layer, Stage } from 'react-konva/lib/ReactKonvaCore'
import type { CanvasEdge } from '../../canvascore/model/canvasEdge'
import type { CanvasElement, CanvasImageElement } from '../../canvascore/model/canvasElement'
import type { PreviewOpenOrigin } from '../../preview/PreviewOpenOrigin'
import { joinClasses } from '../../shell/kit/joinClasses'
import { useLatest } from '../../shell/kit/useLatest'
import { useStore } from '../../shell/store/createStore'
import { useDrawingTheme } from '../../shell/theme/useDrawingTheme'
import type { ScreenBounds } from '../camera/getCanvasScaleTarget'
import { useViewportSize } from '../camera/useViewportSize'
import { canvasCamera, setCanvasSize } from '../camera/viewportMotion'
import { canvasDocument } from '../document/canvasDocument'
import {
  canvasInteraction,
  clearNodeHover,
  followGestures,
  handleStagePointerDown,
  handleStagePointerUp,
  openContextMenu,
  selectByPointer,
  setNodeHover,
  shouldSuppressNodeSelection,
  toggleElementSelection,
} from '../interaction/canvasInteraction'
import { useCanvasKeys } from '../interaction/canvasKeys'
import { connectInteraction } from '../interaction/interactionHost'
import { CanvasElementNode, type ElementEvents } from './CanvasElementNode'
import './CanvasStage.css'
import { followCamera } from './followCamera'
import { measureNameRoom } from './nameRoom'
import type { ImageFit } from './pictureBox'
import { getCoveringVariant } from './pictureSource'
import { findVisibleElements, getCanvasRenderBounds } from './renderWindow'

export interface CanvasStageProps {
  /** What is displayed of the board; all of it when absent. */
  readonly elements?: readonly CanvasElement[]
  /** The part of the canvas area that nothing covers; all of it when absent. */
  readonly bounds?: ScreenBounds
  readonly imageFit?: ImageFit
  /** Something covers the board: its keys are somebody else's. */
  readonly isCovered?: boolean
  onPreview(element: CanvasImageElement, origin: PreviewOpenOrigin): void
  onImageAspectRatioChange?(elementId: string, ratio: number): void
  /** The user moves the board by hand. */
  onPan?(): void
  onMinimumScaleReached?(): void
  onRelationCreated?(edge: CanvasEdge): void
}

/** Nothing leads to edit mode: elements stay where the layouts put them. */
const IS_EDITING = false

/** The board itself: its pictures under the camera, and what the pointer and the keys do with them. */
export function CanvasStage(props: CanvasStageProps) {
  const { bounds, imageFit = 'contain', isCovered = false } = props
  const area = useRef<HTMLDivElement>(null)
  const layer = useRef<LayerNode>(null)
  const theme = useDrawingTheme()
  const size = useViewportSize(area)
  const viewport = useStore(canvasCamera, (camera) => camera.rendered)
  const documentElements = useStore(canvasDocument, (document) => document.elements)
  const selectedIds = useStore(canvasDocument, (document) => document.selectedIds)
  const draggingElementId = useStore(canvasDocument, (document) => document.draggingElementId)
  const hoveredId = useStore(canvasInteraction, (interaction) => interaction.hoveredId)
  const isPanning = useStore(canvasInteraction, (interaction) => interaction.isPanning)
  const isFraming = useStore(canvasInteraction, (interaction) => interaction.frameSelect !== null)
  const elements = props.elements ?? documentElements
  const selected = useMemo(() => new Set(selectedIds), [selectedIds])
  const [selectedId] = selectedIds
  const visibleElements = useMemo(
    () =>
      findVisibleElements(elements, getCanvasRenderBounds(viewport, size), [
        selectedId,
        hoveredId,
        draggingElementId,
      ]),
    [elements, viewport, size, selectedId, hoveredId, draggingElementId],
  )
  const nameRoom = useMemo(() => measureNameRoom(visibleElements), [visibleElements])
  const events = useElementEvents(props)
  useCanvasKeys(!isCovered)

  useLayoutEffect(() => setCanvasSize(size), [size])
  useLayoutEffect(() => (layer.current ? followCamera(layer.current) : undefined), [])
  useLayoutEffect(() => (area.current ? followGestures(area.current) : undefined), [])
  const latest = useLatest(props)
  useLayoutEffect(() => {
    if (!area.current) return
    return connectInteraction({
      area: area.current,
      elements,
      bounds,
      isEditing: IS_EDITING,
      onPan: () => latest.current.onPan?.(),
      onMinimumScaleReached: () => latest.current.onMinimumScaleReached?.(),
      onRelationCreated: (edge) => latest.current.onRelationCreated?.(edge),
    })
  }, [elements, bounds, latest])

  const pixels = viewport.scale * devicePixelRatio
  return (
    <div
      ref={area}
      className={joinClasses(
        'canvas-stage',
        isPanning && 'canvas-stage-panning',
        isFraming && 'canvas-stage-framing',
      )}
    >
      <Stage
        {...size}
        onMouseDown={handleStagePointerDown}
        onMouseUp={handleStagePointerUp}
        onMouseLeave={handleStagePointerUp}
      >
        <Layer ref={layer}>
          {visibleElements.map(
            (element) =>
              element.kind === 'image' && (
                <CanvasElementNode
                  key={element.id}
                  element={element}
                  isSelected={selected.has(element.id)}
                  isHovered={hoveredId === element.id}
                  isDimmed={false}
                  imageFit={imageFit}
                  variant={getCoveringVariant(Math.max(element.width, element.height) * pixels)}
                  nameRoom={nameRoom.get(element) ?? 0}
                  theme={theme}
                  events={events}
                />
              ),
          )}
        </Layer>
      </Stage>
    </div>
  )
}

/** The same object for every element and all time, so that no element is drawn anew for its sake. */
function useElementEvents(props: CanvasStageProps): ElementEvents {
  const latest = useLatest(props)
  return useMemo(
    () => ({
      onSelect: (element, event) => selectByPointer(element.id, event),
      onToggleSelection: (element) => toggleElementSelection(element.id),
      onPreview(element, origin) {
        if (!shouldSuppressNodeSelection()) latest.current.onPreview(element, origin)
      },
      onHover: (element) => setNodeHover(element.id),
      onLeave: (element) => clearNodeHover(element.id),
      onContextMenu: (element, event) => openContextMenu(element.id, event),
      onImageAspectRatioChange(elementId, ratio) {
        latest.current.onImageAspectRatioChange?.(elementId, ratio)
      },
    }),
    [latest],
  )
}
