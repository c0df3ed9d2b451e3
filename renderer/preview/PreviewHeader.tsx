import { useState } from 'react'
import type { ImageAppInfo } from '../../contracts/assets/fileActionRecords'
import type { CanvasImageElement } from '../canvascore/model/canvasElement'
import type { ContextMenuPlace } from '../shell/kit/ContextMenu'
import { AppWindow, ChevronDown, MaximizeScreen, MoreHorizontal, X } from '../shell/kit/icons'
import { MenuRow } from '../shell/kit/MenuRow'
import { Popover } from '../shell/kit/Popover'
import { ToolButton } from '../shell/kit/ToolButton'
import { Tooltip } from '../shell/kit/Tooltip'
import { t } from '../shell/language/t'
import type { ImagePreviewOverlayProps } from './ImagePreviewOverlayProps'
import './PreviewHeader.css'
import { readErrorText } from '../shell/language/readErrorText'
import { getMedia } from './toolbar/mediaPlayback'
import { leaveClickedButton } from './view/focusPreview'

export interface PreviewHeaderProps {
  readonly host: ImagePreviewOverlayProps
  readonly element: CanvasImageElement
  readonly name: string
  readonly isMenuOpen: boolean
  onToggleMenu(place: ContextMenuPlace): void
}

/** The file's name, and where else it can be opened. */
export function PreviewHeader({ host, element, name, isMenuOpen, onToggleMenu }: PreviewHeaderProps) {
  const { onOpenPreviewWindow, onStatus } = host
  const openWindow = async () => {
    try {
      await onOpenPreviewWindow?.(element)
      // Played there as well, a film or sound would be heard twice.
      getMedia()?.pause()
    } catch (error) {
      onStatus(readErrorText(error, t('无法打开独立预览窗口')), 'error')
    }
  }
  return (
    <header className="preview-header" onClickCapture={leaveClickedButton}>
      <div>
        <Tooltip content={t('关闭预览')} openOnFocus={false}>
          <ToolButton icon={X} aria-label={t('关闭预览')} onClick={host.onClose} />
        </Tooltip>
      </div>
      <h1 className="cut-text" title={name}>
        {name}
      </h1>
      <div className="preview-header-end">
        <OpenWith host={host} element={element} />
        {onOpenPreviewWindow && (
          <Tooltip content={t('独立窗口打开')}>
            <ToolButton icon={MaximizeScreen} aria-label={t('独立窗口打开')} onClick={openWindow} />
          </Tooltip>
        )}
        <Tooltip content={t('更多')}>
          <ToolButton
            icon={MoreHorizontal}
            aria-label={t('更多')}
            aria-haspopup="menu"
            aria-expanded={isMenuOpen}
            onClick={({ currentTarget }) => {
              const { right, bottom } = currentTarget.getBoundingClientRect()
              onToggleMenu({ x: right, y: bottom + 8, align: 'end' })
            }}
          />
        </Tooltip>
        <i className="preview-rule" />
      </div>
    </header>
  )
}

/** The installed applications: the host's last one first, the others in a list. */
function OpenWith({ host, element }: Pick<PreviewHeaderProps, 'host' | 'element'>) {
  const [isOpen, setOpen] = useState(false)
  const [first, ...others] = (host.imageApps ?? []).toReversed()
  if (!first) return null
  const open = async ({ path, name }: ImageAppInfo) => {
    setOpen(false)
    try {
      await host.actions.openSystemPreview(element, path ?? name)
    } catch (error) {
      host.onStatus(readErrorText(error, t('无法打开系统应用')), 'error')
    }
  }
  return (
    <span className="preview-open-with">
      <button
        type="button"
        aria-label={t('使用 {0} 打开', first.name || t('默认应用'))}
        onClick={() => open(first)}
      >
        <ApplicationIcon {...first} />
        {t('打开')}
      </button>
      {others.length > 0 && (
        <Popover
          open={isOpen}
          onOpenChange={setOpen}
          trigger={
            <button type="button" aria-label={t('更多应用')}>
              <ChevronDown size={13} aria-hidden="true" />
            </button>
          }
        >
          {others.map((application) => (
            <MenuRow key={application.path ?? application.name} onClick={() => open(application)}>
              <span className="preview-application">
                <ApplicationIcon {...application} />
                {application.name}
              </span>
            </MenuRow>
          ))}
        </Popover>
      )}
    </span>
  )
}

function ApplicationIcon({ iconUrl }: ImageAppInfo) {
  if (!iconUrl) return <AppWindow size={16} aria-hidden="true" />
  return <img src={iconUrl} alt="" width={18} height={18} />
}
