import type { Layer as LayerNode } from 'konva/lib/Layer'
import { type ReactNode, useLayoutEffect, useMemo, useRef } from 'react'
import { Layer, Stage } from 'react-konva/lib/ReactKonvaCore'
import type { CanvasElement } from '../../canvascore/model/canvasElement'
import type { CanvasGroupKey } from '../../canvascore/organize/sortPreference'
import { joinClasses } from '../../shell/kit/joinClasses'
import { useStore } from '../../shell/store/createStore'
import { useDrawingTheme } from '../../shell/theme/useDrawingTheme'
import type { ScreenBounds } from '../camera/getCanvasScaleTarget'
import { useViewportSize } from '../camera/useViewportSize'
import { canvasCamera, setCanvasSize } from '../camera/viewportMotion'
import { canvasDocument } from '../document/canvasDocument'
import {
  canvasInteraction,
  followGestures,
  handleStagePointerDown,
  handleStagePointerUp,
} from '../interaction/canvasInteraction'
import { useCanvasKeys } from '../interaction/canvasKeys'
import {
  handleElementClick,
  handleElementMenu,
  handleElementOut,
  handleElementOver,
} from '../interaction/elementPointer'
import {
  connectInteraction,
  disconnectInteraction,
  type InteractionEvents,
} from '../interaction/interactionHost'
import { CanvasElementNode } from './CanvasElementNode'
import { CanvasFolderGroups } from './CanvasFolderGroups'
import { CanvasGround } from './CanvasGround'
import './CanvasStage.css'
import { followCamera } from './followCamera'
import { measureNameRoom } from './nameRoom'
import type { ImageFit } from './pictureBox'
import { getCoveringVariant } from './pictureSource'
import { findVisibleElements, getCanvasRenderBounds } from './renderWindow'

export interface CanvasStageProps extends InteractionEvents {
  /** What is displayed of the board; all of it when absent. */
  readonly elements?: readonly CanvasElement[]
  /** The folder that is being looked at. */
  readonly folderScope?: string | null
  readonly groupKey?: CanvasGroupKey
  /** The part of the canvas area that nothing covers; all of it when absent. */
  readonly bounds?: ScreenBounds
  readonly imageFit?: ImageFit
  /** Drawn between the folders' frames and the pictures. */
  readonly beneath?: ReactNode
  /** Something covers the board: its keys are somebody else's. */
  readonly isCovered?: boolean
  /** Has to stay the same function, or every picture is drawn anew. */
  onImageAspectRatioChange?(elementId: string, ratio: number): void
}

/** Nothing leads to edit mode: elements stay where the layouts put them. */
const IS_EDITING = false

/** The board itself: its pictures under the camera, and what the pointer and the keys do with them. */
export function CanvasStage(props: CanvasStageProps) {
  const { folderScope, groupKey, imageFit = 'contain', isCovered = false, onImageAspectRatioChange } = props
  const area = useRef<HTMLDivElement>(null)
  const layer = useRef<LayerNode>(null)
  const theme = useDrawingTheme()
  const size = useViewportSize(area)
  const viewport = useStore(canvasCamera, (camera) => camera.rendered)
  const documentElements = useStore(canvasDocument, (document) => document.elements)
  const structureElements = useStore(canvasDocument, (document) => document.structureElements)
  const selectedIds = useStore(canvasDocument, (document) => document.selectedIds)
  const draggingElementId = useStore(canvasDocument, (document) => document.draggingElementId)
  const hoveredId = useStore(canvasInteraction, (interaction) => interaction.hoveredId)
  const hoveredPart = useStore(canvasInteraction, (interaction) => interaction.hoveredPart)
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
  useCanvasKeys(!isCovered)

  useLayoutEffect(() => setCanvasSize(size), [size])
  useLayoutEffect(() => (layer.current ? followCamera(layer.current) : undefined), [])
  useLayoutEffect(() => (area.current ? followGestures(area.current) : undefined), [])
  useLayoutEffect(() => {
    if (area.current) connectInteraction({ ...props, area: area.current, elements, isEditing: IS_EDITING })
  })
  useLayoutEffect(() => disconnectInteraction, [])

  const pixels = viewport.scale * devicePixelRatio
  return (
    <div
      ref={area}
      className={joinClasses(
        'canvas-stage',
        isPanning && 'canvas-stage-panning',
        isFraming && 'canvas-stage-framing',
      )}
      data-part={hoveredPart}
    >
      <Stage
        {...size}
        onMouseDown={handleStagePointerDown}
        onMouseUp={handleStagePointerUp}
        onMouseLeave={handleStagePointerUp}
      >
        <Layer
          ref={layer}
          onClick={handleElementClick}
          onTap={handleElementClick}
          onMouseOver={handleElementOver}
          onMouseOut={handleElementOut}
          onContextMenu={handleElementMenu}
        >
          <CanvasGround theme={theme} />
          <CanvasFolderGroups
            elements={props.elements ?? structureElements}
            folderScope={folderScope}
            groupKey={groupKey}
            theme={theme}
          />
          {props.beneath}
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
                  onImageAspectRatioChange={onImageAspectRatioChange}
                />
              ),
          )}
        </Layer>
      </Stage>
    </div>
  )
}
