import { type PreviewState, previewStore } from '../previewStore'

const SHARED = ['zoom', 'zoomLimits', 'pan', 'rotation', 'isMirrored', 'isPlaying', 'chosenText'] as const

/** How content is looked at, which the page and the cell that shows it both change. */
export type SharedView = Partial<Pick<PreviewState, (typeof SHARED)[number]>>

export function readSharedView(): SharedView {
  const state = previewStore.getState()
  return Object.fromEntries(SHARED.map((key) => [key, state[key]]))
}

/** Tells the other side each change of this one's. Answers how to hear the other's, and how to stop. */
export function shareView(tell: (change: SharedView) => void) {
  let known = readSharedView()
  const stop = previewStore.subscribe((state) => {
    const changed = SHARED.filter((key) => state[key] !== known[key])
    if (changed.length === 0) return
    const change: SharedView = Object.fromEntries(changed.map((key) => [key, state[key]]))
    known = { ...known, ...change }
    tell(change)
  })
  const hear = (change: SharedView) => {
    known = { ...known, ...change }
    previewStore.setState(change)
  }
  return { hear, stop }
}
