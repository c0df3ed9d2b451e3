import { useEffect, useRef } from 'react'
import { MOST_WORK } from '../../../contracts/wire/cellLimits'
import { drawInCell } from '../../canvascore/previews/drawNodePreview'
import { useLatest } from '../../shell/kit/useLatest'
import { useAppLanguage } from '../../shell/language/appLanguage'
import { t } from '../../shell/language/t'
import type { ContentRendererProps } from './ContentRendererProps'
import { RuntimeFrame } from './RuntimeFrame'
import './DragonBonesRenderer.css'

/** The card of a figure that can't be played. */
export function DragonBonesRenderer(props: ContentRendererProps) {
  const { src, isShown } = props
  const place = useRef<HTMLDivElement>(null)
  const latest = useLatest(props)
  const language = useAppLanguage()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the card has words on it.
  useEffect(() => {
    const drawing = new AbortController()
    const { signal } = drawing
    drawInCell('dragonbones', latest.current.element, src, MOST_WORK.content, signal).then(
      (card) => {
        if (signal.aborted) return
        if (!(card instanceof HTMLCanvasElement)) return latest.current.onError()
        card.setAttribute('role', 'img')
        card.setAttribute('aria-label', t('DragonBones 纹理图集预览'))
        place.current?.replaceChildren(card)
        latest.current.onReady()
      },
      () => signal.aborted || latest.current.onError(),
    )
    return () => drawing.abort()
  }, [src, language, latest])
  return (
    <RuntimeFrame visible={isShown}>
      {/* biome-ignore lint/a11y/useSemanticElements: the card within is no image element. */}
      <div ref={place} className="preview-card" role="group" aria-label={t('DragonBones 预览')} />
    </RuntimeFrame>
  )
}
