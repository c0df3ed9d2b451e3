import { useLayoutEffect, useRef } from 'react'
import { useLatest } from '../../shell/kit/useLatest'
import { thumbnailPool } from './ThumbnailPool'

export interface RetainedThumbnailProps {
  readonly source: string
  onLoad(image: HTMLImageElement): void
  onError(): void
}

/** Shows one picture of the pool, and its tiny copy until it is there. */
export function RetainedThumbnail({ source, onLoad, onError }: RetainedThumbnailProps) {
  const host = useRef<HTMLSpanElement>(null)
  const latest = useLatest({ onLoad, onError })

  useLayoutEffect(() => {
    const place = host.current
    if (!place) return
    if (!thumbnailPool.hasEquivalent(source)) {
      const preview = document.createElement('canvas')
      preview.className = 'file-manager-thumbnail-image file-manager-thumbnail-preview-canvas'
      if (thumbnailPool.paintPreview(source, preview)) place.append(preview)
    }
    const release = thumbnailPool.acquire(
      source,
      (image) => {
        image.alt = ''
        image.draggable = false
        image.className = 'file-manager-thumbnail-image'
        place.replaceChildren(image)
        latest.current.onLoad(image)
      },
      () => latest.current.onError(),
    )
    return () => {
      release()
      place.replaceChildren()
    }
  }, [source, latest])

  return <span ref={host} className="file-manager-thumbnail-host" />
}
