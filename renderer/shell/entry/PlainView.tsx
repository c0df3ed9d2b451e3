import { useEffect } from 'react'
import { desktopApi } from '../desktopApi'
import { GlassButton } from '../kit/GlassButton'
import { X } from '../kit/icons'
import { Wordmark } from '../kit/Wordmark'
import { useAppLanguage } from '../language/appLanguage'
import { t } from '../language/t'
import './PlainView.css'

/** Stands in for previews and editors, which this version does not have yet. */
export function PlainView({ view }: { view: 'image-editor' | 'preview' }) {
  useAppLanguage()
  useEffect(() => desktopApi.onImageEditorCloseRequest(() => void desktopApi.closeImageEditorWindow()), [])

  return (
    <main className="plain-view">
      <Wordmark />
      <p>{view === 'preview' ? t('暂无预览') : t('图片编辑功能尚未提供')}</p>
      <GlassButton size="md" onClick={() => window.close()}>
        <X size={14} aria-hidden="true" />
        {t('关闭')}
      </GlassButton>
    </main>
  )
}
