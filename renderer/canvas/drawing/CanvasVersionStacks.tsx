import type { Box } from '../../canvascore/layout/bounds'
import type { CanvasElement } from '../../canvascore/model/canvasElement'
import { useStore } from '../../shell/store/createStore'
import type { DrawingTheme } from '../../shell/theme/useDrawingTheme'
import type { Point } from '../camera/viewportGeometry'
import { canvasDocument } from '../document/canvasDocument'
import { useVersionStacks } from '../document/versionStacks'
import { interactionHost } from '../interaction/interactionHost'
import { CanvasVersionStackNode, VERSION_STACK_CARD_HEIGHT } from './CanvasVersionStackNode'

export interface CanvasVersionStacksProps {
  /** What is drawn of the board. */
  readonly visibleElements: readonly CanvasElement[]
  readonly theme: DrawingTheme
}

/** Between an image and the pile of its versions. */
const CARD_GAP = 20

/** Where the pile stands, in world units. */
export function placeStackCard({ x, y, width, height }: Box): Point {
  return { x: x + width + CARD_GAP, y: y + (height - VERSION_STACK_CARD_HEIGHT) / 2 }
}

/** A pile beside each image whose earlier versions are folded away. */
export function CanvasVersionStacks({ visibleElements, theme }: CanvasVersionStacksProps) {
  const { layout, expandedIds } = useVersionStacks()
  const elements = useStore(canvasDocument, (document) => document.structureElements)
  return layout.stacks.map((stack) => {
    const representative = visibleElements.find(({ id }) => id === stack.representativeId)
    if (!representative || expandedIds.has(stack.id)) return null
    const cover = elements.find(({ id }) => id === stack.hiddenIds.at(-1))
    if (cover?.kind !== 'image') return null
    return (
      <CanvasVersionStackNode
        key={stack.id}
        {...placeStackCard(representative)}
        cover={cover}
        hiddenCount={stack.hiddenIds.length}
        theme={theme}
        onHover={() => interactionHost()?.onStackHover?.(stack.id)}
        onLeave={() => interactionHost()?.onStackLeave?.(stack.id)}
        onOpen={() => interactionHost()?.onStackOpen?.(stack.id)}
      />
    )
  })
}
