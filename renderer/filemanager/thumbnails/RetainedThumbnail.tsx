import { useLayoutEffect, useRef } from 'react'
import { useLatest } from '../../shell/kit/useLatest'
import { isStamp } from '../items/thumbnailSource'
import { thumbnailPool } from './ThumbnailPool'

export interface RetainedThumbnailProps {
  readonly source: string
  onLoad(image: HTMLImageElement): void
  onError(): void
}

/** Shows one picture of the pool. Until it is there, the one before it stays, or else its own tiny copy. */
export function RetainedThumbnail({ source, onLoad, onError }: RetainedThumbnailProps) {
  const host = useRef<HTMLSpanElement>(null)
  const latest = useLatest({ onLoad, onError })
  /** Gives back the picture that still stands in for the next one. */
  const releaseLast = useRef<() => void>(undefined)

  useLayoutEffect(() => {
    const place = host.current
    if (!place) return
    if (!place.hasChildNodes() && !thumbnailPool.cache.hasEquivalent(source)) {
      const preview = document.createElement('canvas')
      preview.className = 'file-manager-thumbnail-image file-manager-thumbnail-preview-canvas'
      if (thumbnailPool.cache.paintPreview(source, preview)) place.append(preview)
    }
    if (isStamp(source)) {
      const image = document.createElement('img')
      showImage(place, image)
      image.decoding = 'sync'
      image.onerror = () => latest.current.onError()
      image.src = source
      return
    }
    let hasArrived = false
    const release = thumbnailPool.acquire(
      source,
      (image) => {
        hasArrived = true
        showImage(place, image)
        releaseLast.current?.()
        releaseLast.current = undefined
        latest.current.onLoad(image)
      },
      () => latest.current.onError(),
    )
    return () => {
      if (hasArrived) releaseLast.current = release
      else release()
    }
  }, [source, latest])
  useLayoutEffect(() => () => releaseLast.current?.(), [])

  return <span ref={host} className="file-manager-thumbnail-host" />
}

function showImage(place: HTMLElement, image: HTMLImageElement): void {
  image.alt = ''
  image.draggable = false
  image.className = 'file-manager-thumbnail-image'
  place.replaceChildren(image)
}
