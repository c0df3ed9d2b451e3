import { useEffect, useRef } from 'react'
import { getAssetKindSource } from '../../canvascore/organize/fileKinds'
import { getCanvasModelFormat } from '../../canvascore/organize/gameAssets'
import { RuntimeFrame } from '../../preview/view/RuntimeFrame'
import { useLatest } from '../../shell/kit/useLatest'
import { useAppLanguage } from '../../shell/language/appLanguage'
import { t } from '../../shell/language/t'
import type { CellRendererProps } from './showContent'
import { showModel } from './showModel'
import './ModelView.css'

/** A 3D model, which the pointer turns and the wheel brings closer. */
export function ModelView(props: CellRendererProps) {
  useAppLanguage()
  const { element, src, isShown } = props
  const place = useRef<HTMLDivElement>(null)
  const latest = useLatest(props)
  useEffect(() => {
    if (!place.current) return
    showModel(place.current, latest.current.element, src).then(
      () => latest.current.onReady(),
      () => latest.current.onError(),
    )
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
