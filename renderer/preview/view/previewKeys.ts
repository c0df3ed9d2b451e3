import { useKeyLayer } from '../../shell/kit/keyLayers'
import { getMedia, togglePlayback } from './mediaPlayback'
import { zoomBy } from './zoomAndPan'

const KEY_ZOOM_FACTOR = 1.25

export interface PreviewKeyActions {
  close(): void
  /** Absent when nothing can be deleted. */
  readonly deleteFile: (() => void) | undefined
  step(offset: 1 | -1): void
}

/** Every key of the preview but those of its fields and sliders, which answer themselves. */
export function usePreviewKeys(isOpen: boolean, { close, deleteFile, step }: PreviewKeyActions): void {
  const actions: Readonly<Record<string, (() => void) | undefined>> = {
    Escape: close,
    Backspace: deleteFile,
    Delete: deleteFile,
    ' ': togglePlayback,
    '+': () => zoomBy(KEY_ZOOM_FACTOR),
    '=': () => zoomBy(KEY_ZOOM_FACTOR),
    '-': () => zoomBy(1 / KEY_ZOOM_FACTOR),
    ArrowRight: () => step(1),
    ArrowDown: () => step(1),
    ArrowLeft: () => step(-1),
    ArrowUp: () => step(-1),
  }
  useKeyLayer(isOpen, {
    first(event) {
      const action = actions[event.key]
      if (!action || answersItself(event.target) || (action === togglePlayback && getMedia() === null)) return
      event.preventDefault()
      // Of a held key, only steps and zooms repeat: one press deletes one file.
      if (event.repeat && (action === close || action === deleteFile || action === togglePlayback)) return
      action()
    },
  })
}

function answersItself(target: EventTarget | null): boolean {
  return (
    target instanceof HTMLElement &&
    (target.isContentEditable ||
      target.matches('input, textarea') ||
      target.closest('[role=slider]') !== null)
  )
}
