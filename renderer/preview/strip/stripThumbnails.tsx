import { useLayoutEffect, useRef } from 'react'
import { loadableAddress } from '../../../contracts/wire/loadableAddress'
import { useHtmlImage } from '../../canvascore/media/useHtmlImageState'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { getAssetKindSource, isRasterFile, isVideoFile } from '../../canvascore/organize/fileKinds'
import { getStandIn } from '../content/previewSources'

/** The small picture of a file: the very one that the gallery shows, so that it is there at once. */
export function StripThumbnail({ element }: { readonly element: CanvasImageElement }) {
  const path = getAssetKindSource(element)
  if (isVideoFile(path)) return <VideoThumbnail source={element.src} />
  const address = isRasterFile(path) ? getStandIn(element.previewSrc ?? element.src) : undefined
  return <img src={loadableAddress(address ?? element.src)} alt="" draggable={false} decoding="async" />
}

/** Twice the size on the page, for sharp screens. */
const WIDTH = 112
const HEIGHT = 80

function VideoThumbnail({ source }: { readonly source: string }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const frame = useHtmlImage(source)
  useLayoutEffect(() => {
    if (!frame) return
    const scale = Math.max(WIDTH / frame.width, HEIGHT / frame.height)
    const [width, height] = [frame.width * scale, frame.height * scale]
    const context = canvas.current?.getContext('2d')
    context?.drawImage(frame, (WIDTH - width) / 2, (HEIGHT - height) / 2, width, height)
  }, [frame])
  return <canvas ref={canvas} width={WIDTH} height={HEIGHT} />
}
