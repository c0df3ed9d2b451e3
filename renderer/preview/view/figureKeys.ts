import { previewStore } from '../previewStore'

export function togglePlaying(): void {
  previewStore.setState(({ isPlaying }) => ({ isPlaying: !isPlaying }))
}

/** The space bar plays a figure wherever it has no other meaning. */
export function answersSpace(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest('button, input, textarea, [contenteditable]') !== null
}
