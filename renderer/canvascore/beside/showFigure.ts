import type { PreviewSource } from './besideWorker'
import { loadSpinePreviewScene } from './loadSpinePreviewScene'
import type { SpinePreviewView } from './SpinePreviewScene'

export interface ShowFigureOrder extends PreviewSource {
  readonly canvas: OffscreenCanvas
  /** Brings a `FigureView` whenever something has changed. */
  readonly views: MessagePort
}

export interface FigureView extends SpinePreviewView {
  /** Of the canvas, in its pixels. */
  readonly width: number
  readonly height: number
  readonly isPlaying: boolean
  /** Empty for a figure that only stands. */
  readonly animation: string
  /** Counts how often an animation was chosen: the same one begins anew. */
  readonly choice: number
}

/** After a pause of the whole page, a figure goes on where it was, in seconds. */
const LONGEST_STEP = 0.05

/** Keeps a figure drawn as the page says. Answers the names of its animations. */
export async function showFigure({ canvas, views, ...source }: ShowFigureOrder): Promise<readonly string[]> {
  const scene = await loadSpinePreviewScene(source)
  let view: FigureView | undefined
  let frame = 0
  let last = 0
  const draw = (now: number) => {
    frame = 0
    if (!view) return
    if (view.isPlaying) {
      scene.advance(Math.min(LONGEST_STEP, Math.max(0, (now - last) / 1000)))
      last = now
      frame = requestAnimationFrame(draw)
    }
    const { width, height } = view
    // Even the same size would empty it.
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height })
    scene.draw(canvas, view)
  }
  views.onmessage = ({ data: next }: MessageEvent<FigureView>) => {
    if (next.choice !== view?.choice && next.animation) scene.setAnimation(next.animation)
    if (!view?.isPlaying) last = performance.now()
    view = next
    if (!frame) frame = requestAnimationFrame(draw)
  }
  return scene.animationNames
}
