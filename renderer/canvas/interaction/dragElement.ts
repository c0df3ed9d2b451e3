import type { KonvaEventObject } from 'konva/lib/Node'
import { moveInFrame } from '../camera/frames'
import { beginElementDrag, finishElementDrag, previewMoveElement } from '../document/elementDrag'
import { closeContextMenu } from './canvasInteraction'

type DragEvent = KonvaEventObject<globalThis.DragEvent>

let latest: DragEvent['target'] | undefined

export function handleDragStart({ target }: DragEvent): void {
  closeContextMenu()
  beginElementDrag(target.id())
}

/** The document follows once a frame. */
export function handleDragMove({ target }: DragEvent): void {
  latest = target
  moveInFrame(previewLatest)
}

export function handleDragEnd({ target }: DragEvent): void {
  latest = undefined
  finishElementDrag(target.id(), readPlace(target))
}

function previewLatest() {
  if (latest) previewMoveElement(latest.id(), readPlace(latest))
}

/** Elements are placed by their corner, their shapes by the middle of the picture, about which they also grow. */
function readPlace(target: DragEvent['target']) {
  const angle = (target.rotation() * Math.PI) / 180
  const { x, y } = target.offset()
  return {
    x: target.x() - x * Math.cos(angle) + y * Math.sin(angle),
    y: target.y() - x * Math.sin(angle) - y * Math.cos(angle),
  }
}
