import { useEffect, useLayoutEffect, useState } from 'react'
import { loadCanvasImage, retainImageLoad } from './loadCanvasImage'
import { getCachedImage, getCachedImagePlaceholder, holdPicture, type Picture } from './pictureCaches'

export interface HtmlImageState {
  readonly image: Picture | undefined
  readonly status: 'idle' | 'loading' | 'loaded' | 'error'
  /** The picture was there at once, so it needs no fading in. */
  readonly fromCache: boolean
  /** The picture is a single pixel, to be stretched over the frame as a plain colour. */
  readonly isPlaceholder: boolean
}

const idle: HtmlImageState = { image: undefined, status: 'idle', fromCache: false, isPlaceholder: false }

/**
 * The picture of a source, or a video's first frame, kept current for a component. Nothing is loaded from the
 * fallback source: another one only asks again for a picture that could not be loaded.
 */
export function useHtmlImageState(source: string | undefined, fallbackSource?: string): HtmlImageState {
  const [state, setState] = useState(() => (source ? (readCached(source) ?? idle) : idle))

  // biome-ignore lint/correctness/useExhaustiveDependencies: another fallback source asks once more.
  useEffect(() => {
    if (!source) {
      setState(idle)
      return
    }
    const cached = readCached(source)
    if (cached?.status === 'loaded') {
      setState((shown) => (shown.image === cached.image && shown.status === 'loaded' ? shown : cached))
      return
    }
    // The source shown until now stays in sight until the new one is there.
    setState((shown) =>
      shown.image
        ? { ...shown, status: 'loading', fromCache: false }
        : (cached ?? { ...idle, status: 'loading' }),
    )
    let isWanted = true
    const release = retainImageLoad(source)
    const settle = (next: HtmlImageState) => {
      if (isWanted) setState(next)
      release()
    }
    loadCanvasImage(source, 'urgent').then(
      (image) => settle({ image, status: 'loaded', fromCache: false, isPlaceholder: false }),
      () => settle({ ...idle, status: 'error' }),
    )
    return () => {
      isWanted = false
      release()
    }
  }, [source, fallbackSource])

  // What is on the screen keeps its pixels, also when the cache has dropped it.
  const { image } = state
  useLayoutEffect(() => (image ? holdPicture(image) : undefined), [image])

  return state
}

export function useHtmlImage(source: string | undefined, fallbackSource?: string): Picture | undefined {
  return useHtmlImageState(source, fallbackSource).image
}

function readCached(source: string): HtmlImageState | undefined {
  const image = getCachedImage(source)
  if (image) return { image, status: 'loaded', fromCache: true, isPlaceholder: false }
  const placeholder = getCachedImagePlaceholder(source)
  return placeholder && { image: placeholder, status: 'loading', fromCache: true, isPlaceholder: true }
}
