import { type ComponentProps, useEffect, useLayoutEffect, useRef } from 'react'
import { Spinner } from '../../shell/kit/Button'
import type { IconComponent } from '../../shell/kit/createIcon'
import { GlassSurface } from '../../shell/kit/GlassSurface'
import {
  Crop,
  FullScreen,
  ImageCompare,
  Palette,
  Redo2,
  RotateCcw,
  Save,
  SlidersHorizontal,
  Undo2,
  ZoomIn,
  ZoomOut,
} from '../../shell/kit/icons'
import { joinClasses } from '../../shell/kit/joinClasses'
import { useKeyLayer } from '../../shell/kit/keyLayers'
import { ToolButton } from '../../shell/kit/ToolButton'
import { Tooltip } from '../../shell/kit/Tooltip'
import { giveFocusBack } from '../../shell/kit/useDialogFocus'
import { t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import { MAX_ZOOM_PERCENT, resetZoom, ZOOM_STEP, zoomBy } from '../crop/cropStage'
import { getZoomPercent } from '../crop/cropView'
import { canRedo, canUndo, redo, undo } from '../editorHistory'
import { editorStore, getChanges, isDirty } from '../editorStore'
import { compareButton } from '../look/compareOperations'
import { openTab } from '../openTab'
import { resetCurrentTab } from '../resetCurrentTab'
import { requestSave } from '../saving/saveEdit'
import './RightToolbar.css'

const TABS = [
  { tab: 'crop', icon: Crop, label: '构图', tooltip: '构图与旋转' },
  { tab: 'adjust', icon: SlidersHorizontal, label: '调节', tooltip: '参数调节' },
  { tab: 'filter', icon: Palette, label: '滤镜', tooltip: '滤镜效果' },
] as const

const RESET_TOOLTIPS = { crop: '还原构图与旋转', adjust: '还原所有调节参数', filter: '恢复原图滤镜' } as const

/** The rail at the window's edge: save, the three tabs, history and zoom. */
export function RightToolbar() {
  const state = useStore(editorStore, (state) => state)
  const { activeTab, isComparing, heldRuler, isZoomOpen } = state
  const isSaving = state.savingMode !== null
  const changes = getChanges(state)
  const canSave = isDirty(state) && !isSaving
  const zoom = getZoomPercent(state)
  const zoomControl = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!isZoomOpen) return
    const closeOutside = ({ target }: PointerEvent) => {
      if (!zoomControl.current?.contains(target as Node)) editorStore.setState({ isZoomOpen: false })
    }
    window.addEventListener('pointerdown', closeOutside, true)
    return () => window.removeEventListener('pointerdown', closeOutside, true)
  }, [isZoomOpen])
  useKeyLayer(isZoomOpen, { last: { escape: () => editorStore.setState({ isZoomOpen: false }) } })
  useLayoutEffect(() => {
    const control = zoomControl.current
    if (isZoomOpen) return () => giveFocusBack(control, control?.querySelector('button') ?? null)
  }, [isZoomOpen])

  return (
    <GlassSurface
      role="toolbar"
      aria-label={t('编辑功能导航')}
      aria-orientation="vertical"
      inert={heldRuler !== null}
      className={joinClasses('right-toolbar', heldRuler && 'right-toolbar-away')}
    >
      <div className="right-toolbar-items">
        <Item
          icon={Save}
          label={isSaving ? t('保存中') : t('保存')}
          tooltip={t('保存修改 (⌘S)')}
          aria-label={t('保存修改')}
          isBusy={isSaving}
          isReady={canSave}
          hasDot={canSave}
          disabled={!canSave}
          onClick={requestSave}
        />
        <hr />
        <div role="tablist" aria-orientation="vertical" aria-label={t('图片编辑功能模块')}>
          {TABS.map(({ tab, icon, label, tooltip }) => (
            <Item
              key={tab}
              role="tab"
              aria-selected={tab === activeTab}
              icon={icon}
              label={t(label)}
              tooltip={t(tooltip)}
              hasDot={changes[tab]}
              disabled={isSaving}
              onClick={() => openTab(tab)}
            />
          ))}
        </div>
        <hr />
        <Item
          icon={ImageCompare}
          label={t('对比')}
          tooltip={t('对比原图 (按住或点击切换 / \\)')}
          aria-label={t('对比原图')}
          aria-pressed={isComparing}
          disabled={isSaving}
          {...compareButton}
        />
        <Item
          icon={Undo2}
          label={t('撤销')}
          tooltip={t('撤销 (⌘Z)')}
          disabled={!canUndo(state)}
          onClick={undo}
        />
        <Item
          icon={Redo2}
          label={t('重做')}
          tooltip={t('重做 (⌘⇧Z)')}
          disabled={!canRedo(state)}
          onClick={redo}
        />
        <Item
          icon={RotateCcw}
          label={t('还原')}
          tooltip={t(RESET_TOOLTIPS[activeTab])}
          aria-label={t(RESET_TOOLTIPS[activeTab])}
          disabled={isSaving || !changes[activeTab]}
          onClick={resetCurrentTab}
        />
      </div>
      <hr />
      <div ref={zoomControl} className="right-toolbar-zoom">
        <Item
          icon={ZoomIn}
          label={zoom === 100 ? t('缩放') : `${zoom}%`}
          tooltip={isZoomOpen ? t('收起缩放控制') : t('视图缩放: {0}% (点击展开)', zoom)}
          aria-label={t('视图缩放控制')}
          aria-expanded={isZoomOpen}
          hasDot={zoom !== 100}
          onClick={() => editorStore.setState({ isZoomOpen: !isZoomOpen })}
        />
        {isZoomOpen && <ZoomFlyout zoom={zoom} />}
      </div>
    </GlassSurface>
  )
}

function ZoomFlyout({ zoom }: { readonly zoom: number }) {
  return (
    <div role="toolbar" aria-label={t('缩放快捷浮层')} className="zoom-flyout lit-edge">
      <Tooltip content={t('缩小')} position="top">
        <ToolButton
          size="sm"
          icon={ZoomOut}
          aria-label={t('缩小')}
          disabled={zoom <= 100}
          onClick={() => zoomBy(1 / ZOOM_STEP)}
        />
      </Tooltip>
      <ZoomReading zoom={zoom} />
      <Tooltip content={t('放大')} position="top">
        <ToolButton
          size="sm"
          icon={ZoomIn}
          aria-label={t('放大')}
          disabled={zoom >= MAX_ZOOM_PERCENT}
          onClick={() => zoomBy(ZOOM_STEP)}
        />
      </Tooltip>
      <hr />
      <Tooltip content={t('适应窗口 / 恢复 100%')} position="top">
        <ToolButton size="sm" icon={FullScreen} aria-label={t('适应窗口')} onClick={resetZoom} />
      </Tooltip>
    </div>
  )
}

/** The zoom in per cent; a click brings back 100 %. */
export function ZoomReading({ zoom }: { readonly zoom: number }) {
  return (
    <Tooltip content={zoom === 100 ? t('原始比例 (100%)') : t('点击还原为 100% 视图')} position="top">
      <button
        type="button"
        className="zoom-reading"
        aria-label={t('当前缩放比例 {0}%，点击还原为 100% 视图', zoom)}
        onClick={resetZoom}
      >
        {zoom}%
      </button>
    </Tooltip>
  )
}

interface ItemProps extends ComponentProps<'button'> {
  readonly icon: IconComponent
  readonly label: string
  readonly tooltip: string
  readonly isBusy?: boolean
  readonly isReady?: boolean
  readonly hasDot?: boolean
}

function Item({ icon: Icon, label, tooltip, isBusy, isReady, hasDot, ...button }: ItemProps) {
  return (
    <Tooltip content={tooltip} position="left">
      <button
        type="button"
        className={joinClasses('rail-item', isReady && 'rail-item-ready', hasDot && 'rail-item-marked')}
        {...button}
      >
        {isBusy ? <Spinner /> : <Icon size={16} aria-hidden="true" />}
        <span>{label}</span>
      </button>
    </Tooltip>
  )
}
