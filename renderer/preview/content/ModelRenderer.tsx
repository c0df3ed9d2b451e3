import { useEffect, useRef } from 'react'
import { getAssetKindSource } from '../../canvascore/organize/fileKinds'
import { getCanvasModelFormat } from '../../canvascore/organize/gameAssets'
import { useLatest } from '../../shell/kit/useLatest'
import { t } from '../../shell/language/t'
import type { ContentRendererProps } from './ContentRendererProps'
import { RuntimeFrame } from './RuntimeFrame'
import './ModelRenderer.css'

/** A 3D model, which the pointer turns and the wheel brings closer. */
export function ModelRenderer(props: ContentRendererProps) {
  const { element, src, isShown } = props
  const place = useRef<HTMLDivElement>(null)
  const latest = useLatest(props)
  useEffect(() => {
    const viewing = new AbortController()
    const { signal } = viewing
    const show = async () => {
      const { showModel } = await import('./modelViewer')
      if (place.current) await showModel(place.current, latest.current.element, src, signal)
    }
    show().then(
      () => signal.aborted || latest.current.onReady(),
      () => signal.aborted || latest.current.onError(),
    )
    return () => viewing.abort()
  }, [src, latest])
  const format = getCanvasModelFormat(getAssetKindSource(element)) ?? 'fbx'
  return (
    <RuntimeFrame visible={isShown}>
      <div
        ref={place}
        className="preview-model"
        role="img"
        aria-label={t('{0} 三维预览', format.toUpperCase())}
      />
    </RuntimeFrame>
  )
}
