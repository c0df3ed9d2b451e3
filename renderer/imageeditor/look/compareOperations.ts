import { editorStore } from '../editorStore'

/** A shorter press leaves the original on the stage until the next one. */
const SHORT_PRESS = 250

/** When the button or key went down; 0 while it is up. By the event's own time, as large pictures delay its handling. */
let pressedAt = 0

export function pressCompare({ timeStamp }: Pick<Event, 'timeStamp'>): void {
  const { isComparing, savingMode } = editorStore.getState()
  if (savingMode) return
  pressedAt = isComparing ? 0 : timeStamp
  editorStore.setState({ isComparing: !isComparing })
}

export function releaseCompare({ timeStamp }: Pick<Event, 'timeStamp'>): void {
  if (pressedAt === 0) return
  const isHeld = timeStamp - pressedAt >= SHORT_PRESS
  pressedAt = 0
  if (isHeld) editorStore.setState({ isComparing: false })
}

/** For the buttons of both layouts; a click without a pointer comes from the keyboard. */
export const compareButton = {
  onPointerDown: pressCompare,
  onPointerUp: releaseCompare,
  onPointerLeave: releaseCompare,
  onPointerCancel: releaseCompare,
  onClick(event: Pick<UIEvent, 'detail' | 'timeStamp'>) {
    if (event.detail > 0) return
    pressCompare(event)
    releaseCompare(event)
  },
}
