import { stayBeside } from '../../canvascore/beside/runBeside'
import type { FigureView } from '../../canvascore/beside/showFigure'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { previewStore } from '../previewStore'

/** A finer canvas takes longer to draw than its sharpness is worth. */
const MOST_PIXEL_RATIO = 2

export interface PlayedFigure {
  readonly animationNames: readonly string[]
  /** Begins an animation; the figure moves while the preview plays. */
  setAnimation(name: string): void
}

/**
 * Keeps a figure drawn as the preview says, until the signal comes: where, how large, and moving while it plays. The
 * figure itself is read and drawn beside the page.
 */
export async function playFigure(
  place: HTMLElement,
  element: CanvasImageElement,
  address: string,
  signal: AbortSignal,
): Promise<PlayedFigure> {
  const surface = document.createElement('canvas')
  signal.addEventListener('abort', () => surface.remove())
  const canvas = surface.transferControlToOffscreen()
  const { port1: changes, port2: views } = new MessageChannel()
  const order = { element, address, canvas, views }
  const animationNames = await stayBeside('showFigure', order, [canvas, views], signal)
  signal.throwIfAborted()
  place.append(surface)

  let [animation, choice] = ['', 0]
  const draw = () => {
    const { zoom, pan, isPlaying } = previewStore.getState()
    const ratio = Math.min(devicePixelRatio, MOST_PIXEL_RATIO)
    const width = Math.max(1, Math.round(surface.clientWidth * ratio))
    const height = Math.max(1, Math.round(surface.clientHeight * ratio))
    const view: FigureView = { zoom, pan, ratio, width, height, isPlaying, animation, choice }
    changes.postMessage(view)
  }
  const resizes = new ResizeObserver(draw)
  resizes.observe(surface)
  signal.addEventListener('abort', () => resizes.disconnect())
  signal.addEventListener('abort', previewStore.subscribe(draw))
  return {
    animationNames,
    setAnimation(name) {
      animation = name
      choice += 1
      draw()
    },
  }
}
