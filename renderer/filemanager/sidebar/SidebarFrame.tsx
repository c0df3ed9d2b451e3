import type { PointerEvent, ReactNode } from 'react'
import { nameForSystem } from '../../../contracts/language/nameForSystem'
import { Settings } from '../../shell/kit/icons'
import { t } from '../../shell/language/t'
import { openSettings } from '../../shell/settings/SettingsOpener'
import './SidebarFrame.css'

export interface SidebarFrameProps {
  readonly isOpen: boolean
  readonly width: number
  /** The edge has been pressed, and follows the pointer from now on. */
  onResizeStart(press: PointerEvent<HTMLElement>): void
  readonly children: ReactNode
}

/** The column at the left: it opens, closes and changes its width. */
export function SidebarFrame({ isOpen, width, onResizeStart, children }: SidebarFrameProps) {
  return (
    <>
      <aside className="sidebar" style={{ width }} aria-label={t('画布侧边栏')} inert={!isOpen}>
        {children}
        <button type="button" className="sidebar-settings" onClick={openSettings}>
          <Settings size={15} aria-hidden="true" />
          <span className="cut-text">{t('偏好设置')}</span>
          <kbd>{nameForSystem('⌘,')}</kbd>
        </button>
      </aside>
      {isOpen && (
        // biome-ignore lint/a11y/useSemanticElements: a rule cannot be dragged.
        <div
          className="sidebar-edge"
          role="separator"
          aria-orientation="vertical"
          aria-valuenow={width}
          aria-label={t('调整侧边栏宽度')}
          title={t('拖动调整宽度')}
          onPointerDown={onResizeStart}
        />
      )}
    </>
  )
}
