import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { SpinePreviewScene } from '../../canvascore/previews/SpinePreviewScene'
import { once, useKeyLayer } from '../../shell/kit/keyLayers'
import { useLatest } from '../../shell/kit/useLatest'
import { t } from '../../shell/language/t'
import { prefersStillness } from '../opening/flight'
import { previewStore } from '../previewStore'
import { startDrag } from '../view/startDrag'
import { resetView, zoomBy, zoomByWheel } from '../view/zoomAndPan'
import type { ContentRendererProps } from './ContentRendererProps'
import { playFigure } from './playFigure'
import { resolvePreviewStrategy } from './previewStrategy'
import { RuntimeFrame } from './RuntimeFrame'
import { SpinePreviewControls } from './SpinePreviewControls'
import './SpineRenderer.css'

const ZOOM_LIMITS = { min: 0.25, max: 5 }
const KEY_ZOOM_FACTOR = 1.2
const zoomIn = () => zoomBy(KEY_ZOOM_FACTOR)
const zoomKeys = { '+': zoomIn, '=': zoomIn, '-': () => zoomBy(1 / KEY_ZOOM_FACTOR) }
/** What a figure does first, if it can. */
const FIRST_ANIMATIONS = ['idle', 'walk']

/** A figure that plays its animations. It follows the zoom and place of the preview, and can be dragged. */
export function SpineRenderer(props: ContentRendererProps) {
  const { element, src, isShown } = props
  const stage = useRef<HTMLDivElement>(null)
  const canvas = useRef<HTMLCanvasElement>(null)
  const scene = useScene(props)
  const [animation, setAnimation] = useState('')
  const latest = useLatest(props)

  useLayoutEffect(() => {
    if (!scene || !canvas.current) return
    const names = scene.animationNames
    const first = FIRST_ANIMATIONS.find((name) => names.includes(name)) ?? names[0] ?? ''
    if (first) scene.setAnimation(first)
    setAnimation(first)
    const stop = playFigure(scene, canvas.current)
    previewStore.setState({ isPlaying: first !== '' && !prefersStillness() })
    latest.current.onReady()
    return stop
  }, [scene, latest])

  useLayoutEffect(() => {
    previewStore.setState({ zoomLimits: ZOOM_LIMITS })
    const surface = stage.current
    // Only a listener that isn't passive can keep the page from zooming itself.
    const turn = (event: WheelEvent) => {
      event.preventDefault()
      zoomByWheel(event)
    }
    surface?.addEventListener('wheel', turn, { passive: false })
    return () => surface?.removeEventListener('wheel', turn)
  }, [])

  const toggle = () => {
    if (animation) previewStore.setState(({ isPlaying }) => ({ isPlaying: !isPlaying }))
  }
  // The space bar plays wherever it has no other meaning, the other keys on the stage itself.
  useKeyLayer(scene !== undefined, { ignores: answersSpace, first: { space: once(toggle) } })
  useKeyLayer(scene !== undefined, {
    ignores: (target) => target !== stage.current,
    first: { enter: once(toggle), ...zoomKeys },
  })

  return (
    <RuntimeFrame visible={isShown}>
      <div
        ref={stage}
        className="preview-figure"
        role="application"
        aria-label={t('Spine 动画预览，可拖动和缩放')}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard plays and zooms it.
        tabIndex={0}
        onPointerDown={startDrag}
        onDoubleClick={() => resetView(resolvePreviewStrategy(element, src).defaultZoom)}
      >
        <canvas ref={canvas} />
      </div>
      {scene && (
        <SpinePreviewControls
          names={scene.animationNames}
          animation={animation}
          onToggle={toggle}
          onChoose={(name) => {
            scene.setAnimation(name)
            setAnimation(name)
            previewStore.setState({ isPlaying: true })
          }}
        />
      )}
    </RuntimeFrame>
  )
}

/** Loads the figure, and with the first one what reads and draws them. */
function useScene(props: ContentRendererProps): SpinePreviewScene | undefined {
  const { src } = props
  const [scene, setScene] = useState<SpinePreviewScene>()
  const latest = useLatest(props)
  useEffect(() => {
    const loading = new AbortController()
    const { signal } = loading
    const load = async () => {
      const { loadSpinePreviewScene } = await import('../../canvascore/previews/spinePreview')
      return loadSpinePreviewScene(latest.current.element, src, signal)
    }
    load().then(
      (loaded) => signal.aborted || setScene(loaded),
      () => signal.aborted || latest.current.onError(),
    )
    return () => loading.abort()
  }, [src, latest])
  return scene
}

function answersSpace(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest('button, input, textarea, [contenteditable]') !== null
}
