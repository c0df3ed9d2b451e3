import type { SyntheticEvent } from 'react'

/**
 * React hands an event of a floating layer on to the components that opened it, as if the layer lay inside them:
 * a click in a dialog would open the card behind it. This ends that, and nothing else: `stopPropagation` would
 * also hide the event from the window's own listeners.
 */
function keepInside(event: SyntheticEvent): void {
  event.isPropagationStopped = () => true
}

export const keepEventsInside = {
  onClick: keepInside,
  onDoubleClick: keepInside,
  onContextMenu: keepInside,
  onPointerDown: keepInside,
  onPointerUp: keepInside,
  onMouseDown: keepInside,
  onKeyDown: keepInside,
  onKeyUp: keepInside,
  onWheel: keepInside,
  onDragOver: keepInside,
  onDrop: keepInside,
  onPaste: keepInside,
}
