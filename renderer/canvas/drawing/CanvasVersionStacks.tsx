import type { CanvasElement } from '../../canvascore/model/canvasElement'
import { useStore } from '../../shell/store/createStore'
import type { DrawingTheme } from '../../shell/theme/useDrawingTheme'
import { canvasDocument } from '../document/canvasDocument'
import { expandStack, useVersionStacks } from '../document/versionStacks'
import { CanvasVersionStackNode, VERSION_STACK_CARD_HEIGHT } from './CanvasVersionStackNode'

export interface CanvasVersionStacksProps {
  /** What is drawn of the board. */
  readonly visibleElements: readonly CanvasElement[]
  readonly theme: DrawingTheme
  onStackHover?(stackId: string): void
  onStackLeave?(stackId: string): void
}

/** Between an image and the pile of its versions. */
const CARD_GAP = 20

/** A pile beside each image whose earlier versions are folded away. */
export function CanvasVersionStacks({
  visibleElements,
  theme,
  onStackHover,
  onStackLeave,
}: CanvasVersionStacksProps) {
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
        x={representative.x + representative.width + CARD_GAP}
        y={representative.y + (representative.height - VERSION_STACK_CARD_HEIGHT) / 2}
        cover={cover}
        hiddenCount={stack.hiddenIds.length}
        theme={theme}
        onHover={() => onStackHover?.(stack.id)}
        onLeave={() => onStackLeave?.(stack.id)}
        onOpen={() => expandStack(stack.id)}
      />
    )
  })
}
