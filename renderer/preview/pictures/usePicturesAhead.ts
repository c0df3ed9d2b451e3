import { useEffect } from 'react'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { useStore } from '../../shell/store/createStore'
import { getPreviewSources, type PreviewSources } from '../content/previewSources'
import { previewStore } from '../previewStore'
import { loadPreviewImage, setWantedPreviewImages } from './previewImageCache'

/** Reads the pictures on both sides of the shown one as soon as that is there, first the next, then the last. */
export function usePicturesAhead(
  { strategy, addresses, full }: PreviewSources,
  siblings: readonly CanvasImageElement[],
  index: number,
): void {
  const isLoading = useStore(previewStore, (state) => state.status === 'loading')
  useEffect(() => {
    const neighbours = index < 0 ? [] : [siblings[(index + 1) % siblings.length], siblings.at(index - 1)]
    const ahead = neighbours.flatMap((element) => {
      const sources = element && getPreviewSources(element)
      const isReadable = sources?.strategy.content === 'image' && !sources.isSlow
      return isReadable ? (sources.addresses[0] ?? []) : []
    })
    setWantedPreviewImages(strategy.content === 'image' ? [...addresses, full, ...ahead] : ahead)
    if (isLoading) return
    for (const address of ahead) loadPreviewImage(address).catch(() => {})
  }, [strategy, addresses, full, siblings, index, isLoading])
  useEffect(() => () => setWantedPreviewImages([]), [])
}
