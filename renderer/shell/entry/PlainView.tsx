import { useEffect } from 'react'
import { desktopApi } from '../desktopApi'
import { GlassButton } from '../kit/GlassButton'
import { Settings, X } from '../kit/icons'
import { Wordmark } from '../kit/Wordmark'
import { useAppLanguage } from '../language/appLanguage'
import { t } from '../language/t'
import './PlainView.css'
import type { WindowView } from './windowView'

/** Stands in for a view that this version does not have yet. */
export function PlainView({ view }: { view: WindowView['name'] }) {
  useAppLanguage()
  useEffect(() => {
    if (view === 'main') void desktopApi.signalRendererReady()
  }, [view])

  return (
    <main className="plain-view">
      <Wordmark />
      {view === 'main' ? (
        <>
          <p>{t('创作者素材管理与轻量工作台')}</p>
          <GlassButton size="md" onClick={() => void desktopApi.openSettingsWindow()}>
            <Settings size={15} aria-hidden="true" />
            {t('偏好设置')}
          </GlassButton>
        </>
      ) : (
        <>
          <p>{view === 'preview' ? t('暂无预览') : t('编辑窗口打开失败')}</p>
          <GlassButton size="md" onClick={() => window.close()}>
            <X size={14} aria-hidden="true" />
            {t('关闭')}
          </GlassButton>
        </>
      )}
    </main>
  )
}
