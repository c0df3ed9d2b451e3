import { type ReactNode, useEffect, useRef } from 'react'
import { FILTER_CATEGORY_OPTIONS } from '../../../contracts/imageedit/filterPresets'
import { Spinner } from '../../shell/kit/Button'
import {
  Crop,
  FlipHorizontal2,
  FullScreen,
  ImageCompare,
  Palette,
  Redo2,
  RotateCcw,
  RotateCw,
  Save,
  SlidersHorizontal,
  Undo2,
  WandSparkles,
  ZoomIn,
  ZoomOut,
} from '../../shell/kit/icons'
import { joinClasses } from '../../shell/kit/joinClasses'
import { ToolButton, type ToolButtonProps } from '../../shell/kit/ToolButton'
import { Tooltip } from '../../shell/kit/Tooltip'
import { useAppLanguage } from '../../shell/language/appLanguage'
import { t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import { AdjustmentDials, RatioDials } from '../controls/EditorDials'
import { getAdjustmentRuler, getTransformLabel, getTransformRuler } from '../controls/editRulers'
import { FilterCards } from '../controls/FilterCard'
import { HorizontalCapsuleSlider } from '../controls/HorizontalCapsuleSlider'
import { HorizontalRuler } from '../controls/HorizontalRuler'
import { scrollElementToContainerCenter } from '../controls/scrollElementToContainerCenter'
import { flipHorizontally, flipVertically, turnClockwise } from '../crop/cropOperations'
import { MAX_ZOOM_PERCENT, resetZoom, ZOOM_STEP, zoomBy } from '../crop/cropStage'
import { getZoomPercent } from '../crop/cropView'
import { canRedo, canUndo, commitEdit, redo, undo } from '../editorHistory'
import { editorStore, getChanges, isDirty } from '../editorStore'
import { formatAngle, formatSigned } from '../editorTexts'
import { autoEnhance } from '../look/adjustmentOperations'
import { compareButton } from '../look/compareOperations'
import { changeIntensity } from '../look/filterOperations'
import { openTab } from '../openTab'
import { resetCurrentTab } from '../resetCurrentTab'
import { requestSave } from '../saving/saveEdit'
import './BottomDock.css'
import { ZoomReading } from './RightToolbar'

const TABS = [
  { tab: 'crop', icon: Crop, label: '裁剪', list: '裁剪比例', reset: '恢复构图与旋转' },
  { tab: 'filter', icon: Palette, label: '风格', list: '滤镜选项', reset: '恢复原图滤镜' },
  { tab: 'adjust', icon: SlidersHorizontal, label: '调节', list: '调整参数', reset: '恢复所有调节参数' },
] as const

const TILTS = [
  { param: 'straighten', title: '校正角度' },
  { param: 'vertical', title: '垂直透视' },
  { param: 'horizontal', title: '水平透视' },
] as const

/** The controls below the stage, in three rows. */
export function BottomDock() {
  useAppLanguage()
  const { activeTab, heldRuler } = useStore(editorStore, (state) => state)
  return (
    <div className={joinClasses('bottom-dock', heldRuler && 'bottom-dock-quiet')}>
      <div className="bottom-dock-values">
        {activeTab === 'crop' && <TransformRow />}
        {activeTab === 'filter' && <FilterRow />}
        {activeTab === 'adjust' && <AdjustRow />}
      </div>
      <OptionList />
      <MainBar />
    </div>
  )
}

function TransformRow() {
  const state = useStore(editorStore, (state) => state)
  const { activeTransformParam, edit } = state
  const format = (param: (typeof TILTS)[number]['param']) => {
    const value = edit.transform[param]
    return param === 'straighten' ? formatAngle(value) : `${Math.round(value)}`
  }
  const value = edit.transform[activeTransformParam]
  return (
    <>
      <div className="pills">
        {TILTS.map(({ param, title }) => (
          <Tooltip key={param} content={t(title)} position="top">
            <Pill
              isOn={param === activeTransformParam}
              onClick={() => editorStore.setState({ activeTransformParam: param })}
            >
              {getTransformLabel(param)}
              {param !== activeTransformParam && edit.transform[param] !== 0 && <b>{format(param)}</b>}
            </Pill>
          </Tooltip>
        ))}
      </div>
      <HorizontalRuler
        {...getTransformRuler(state)}
        reading={`${value > 0 ? '+' : ''}${format(activeTransformParam)}`}
      />
    </>
  )
}

function AdjustRow() {
  const ruler = getAdjustmentRuler(useStore(editorStore, (state) => state))
  return <HorizontalRuler {...ruler} reading={`${ruler.label} ${formatSigned(ruler.value)}`} />
}

function FilterRow() {
  const { edit, filterCategory, savingMode } = useStore(editorStore, (state) => state)
  return (
    <>
      <div className="pills">
        {FILTER_CATEGORY_OPTIONS.map(({ key, label }) => (
          <Pill
            key={key}
            isOn={key === filterCategory}
            onClick={() => editorStore.setState({ filterCategory: key })}
          >
            {t(label)}
          </Pill>
        ))}
      </div>
      {edit.filter.preset !== 'original' && (
        <HorizontalCapsuleSlider
          value={edit.filter.intensity}
          disabled={savingMode !== null}
          onChange={changeIntensity}
          onCommit={commitEdit}
        />
      )}
    </>
  )
}

function OptionList() {
  const { activeTab, activeAdjustKey, edit } = useStore(editorStore, (state) => state)
  const list = useRef<HTMLDivElement>(null)
  const chosen = { crop: edit.ratioKey, filter: edit.filter.preset, adjust: activeAdjustKey }[activeTab]
  // biome-ignore lint/correctness/useExhaustiveDependencies: each choice comes to the middle.
  useEffect(() => {
    const timer = setTimeout(
      () => scrollElementToContainerCenter(list.current?.querySelector('[aria-pressed="true"]')),
      50,
    )
    return () => clearTimeout(timer)
  }, [activeTab, chosen])
  const label = TABS.find(({ tab }) => tab === activeTab)?.list ?? '裁剪比例'
  return (
    <div
      ref={list}
      role="toolbar"
      aria-label={t(label)}
      data-scroll-container
      className="bottom-dock-options"
    >
      {activeTab === 'crop' && <RatioDials />}
      {activeTab === 'filter' && <FilterCards />}
      {activeTab === 'adjust' && <AdjustmentDials />}
    </div>
  )
}

function MainBar() {
  const state = useStore(editorStore, (state) => state)
  const { activeTab, edit, isComparing } = state
  const changes = getChanges(state)
  const isSaving = state.savingMode !== null
  const canSave = isDirty(state) && !isSaving
  const zoom = getZoomPercent(state)
  const { flipHorizontal, flipVertical, rotation } = edit.transform
  const resetTooltip = TABS.find(({ tab }) => tab === activeTab)?.reset ?? '恢复构图与旋转'
  return (
    <div className="bottom-dock-bar">
      <div>
        <Tool
          icon={Undo2}
          tooltip={t('撤回 (⌘Z)')}
          aria-label={t('撤回')}
          disabled={!canUndo(state)}
          onClick={undo}
        />
        <Tool
          icon={Redo2}
          tooltip={t('重做 (⌘⇧Z)')}
          aria-label={t('重做')}
          disabled={!canRedo(state)}
          onClick={redo}
        />
        <Tool
          icon={RotateCcw}
          tooltip={t(resetTooltip)}
          aria-label={t('恢复当前模式')}
          disabled={isSaving || !changes[activeTab]}
          onClick={resetCurrentTab}
        />
        <hr />
        <Tooltip content={t('对比原图 (按住或点击切换 / \\)')} position="top">
          <button
            type="button"
            className={joinClasses('word-button', isComparing && 'word-button-lit')}
            aria-label={t('对比原图')}
            aria-pressed={isComparing}
            disabled={isSaving}
            {...compareButton}
          >
            <ImageCompare size={14} aria-hidden="true" />
            {t('对比')}
          </button>
        </Tooltip>
      </div>
      <div role="tablist" aria-label={t('图片编辑功能模块')}>
        {TABS.map(({ tab, icon: Icon, label }) => (
          <button
            key={tab}
            type="button"
            role="tab"
            aria-selected={tab === activeTab}
            className={joinClasses('dock-tab', changes[tab] && 'dock-tab-marked')}
            disabled={isSaving}
            onClick={() => openTab(tab)}
          >
            <span>
              <Icon size={20} aria-hidden="true" />
            </span>
            {t(label)}
          </button>
        ))}
      </div>
      <div>
        <Tooltip content={t('保存修改 (⌘S)')} position="top">
          <button
            type="button"
            className={joinClasses('word-button', canSave && 'word-button-lit')}
            aria-label={t('完成保存')}
            disabled={!canSave}
            onClick={requestSave}
          >
            {isSaving ? <Spinner /> : <Save size={14} aria-hidden="true" />}
            {isSaving ? t('保存中') : t('保存')}
          </button>
        </Tooltip>
        <hr />
        {activeTab === 'adjust' ? (
          <Tooltip content={t('自动智能优化')} position="top">
            <button type="button" className="word-button" disabled={isSaving} onClick={autoEnhance}>
              <WandSparkles size={14} aria-hidden="true" />
              {t('自动')}
            </button>
          </Tooltip>
        ) : (
          <>
            <Tool
              icon={RotateCw}
              tooltip={t('顺时针旋转 90°')}
              aria-label={t('旋转 90 度')}
              className={rotation === 0 ? undefined : 'tool-button-turned'}
              disabled={isSaving}
              onClick={turnClockwise}
            />
            <Tool
              icon={FlipHorizontal2}
              tooltip={t('点击水平翻转，右键垂直翻转')}
              aria-label={t('镜像翻转')}
              className={flipHorizontal || flipVertical ? 'tool-button-turned' : undefined}
              disabled={isSaving}
              onClick={flipHorizontally}
              onContextMenu={(event) => {
                event.preventDefault()
                flipVertically()
              }}
            />
          </>
        )}
        <hr />
        <div role="toolbar" aria-label={t('视图缩放控制')} className="dock-zoom">
          <Tool
            icon={ZoomOut}
            tooltip={t('缩小视图')}
            aria-label={t('缩小视图')}
            disabled={zoom <= 100}
            onClick={() => zoomBy(1 / ZOOM_STEP)}
          />
          <ZoomReading zoom={zoom} />
          <Tool
            icon={ZoomIn}
            tooltip={t('放大视图')}
            aria-label={t('放大视图')}
            disabled={zoom >= MAX_ZOOM_PERCENT}
            onClick={() => zoomBy(ZOOM_STEP)}
          />
          <hr />
          <Tool
            icon={FullScreen}
            tooltip={t('适应窗口 / 恢复 100%')}
            aria-label={t('适应窗口')}
            onClick={resetZoom}
          />
        </div>
      </div>
    </div>
  )
}

function Pill({
  isOn,
  ...button
}: {
  readonly isOn: boolean
  readonly children: ReactNode
  onClick(): void
}) {
  return <button type="button" aria-pressed={isOn} className="pill" {...button} />
}

function Tool({ tooltip, ...button }: ToolButtonProps & { readonly tooltip: string }) {
  return (
    <Tooltip content={tooltip} position="top">
      <ToolButton {...button} />
    </Tooltip>
  )
}
