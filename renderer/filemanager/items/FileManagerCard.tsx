import { type KeyboardEvent, memo, useState } from 'react'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import {
  getCanvasAssetExtension,
  getCanvasAssetName,
  type OrganizeEntry,
} from '../../canvascore/organize/organizeEntry'
import type { CanvasImageLayoutMode } from '../../canvascore/organize/sortPreference'
import { FILE_ITEM_ATTRIBUTE } from '../../preview/PreviewOpenOrigin'
import { Check } from '../../shell/kit/icons'
import { joinClasses } from '../../shell/kit/joinClasses'
import { useAppLanguage } from '../../shell/language/appLanguage'
import { t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import { openContextMenu } from '../actions/FileContextMenu'
import { fileManagerStore } from '../fileManagerStore'
import { toggleElementSelection } from '../selection/selection'
import './FileManagerCard.css'
import { FileThumbnail } from './FileThumbnail'

export interface FileManagerCardProps {
  readonly entry: OrganizeEntry
  readonly layoutMode: CanvasImageLayoutMode
  readonly left: number
  readonly top: number
  readonly width: number
  readonly height: number
  onOpen(element: CanvasImageElement): void
  onAspectRatioChange(elementId: string, ratio: number): void
}

/** Distance from an item's corner to the menu that the keyboard opens. */
const MENU_INSET = 16

/** One file of the gallery. */
export const FileManagerCard = memo(function FileManagerCard({
  entry: { item: element },
  layoutMode,
  left,
  top,
  width,
  height,
  onOpen,
  onAspectRatioChange,
}: FileManagerCardProps) {
  useAppLanguage()
  const { id } = element
  const selectionMode = useStore(fileManagerStore, (state) => state.selectionMode)
  const isSelected = useStore(fileManagerStore, (state) => state.selectedElementIds.has(id))
  const isPointedAt = useStore(fileManagerStore, (state) => state.hoveredElementIds.has(id))
  const isFocused = useStore(fileManagerStore, (state) => state.focusedElementId === id)
  const [isHovered, setHovered] = useState(false)
  const [hasFocus, setFocus] = useState(false)
  const name = getCanvasAssetName(element)

  const openMenuByKey = (event: KeyboardEvent<HTMLElement>) => {
    if (event.key !== 'ContextMenu' && !(event.key === 'F10' && event.shiftKey)) return
    event.preventDefault()
    const corner = event.currentTarget.getBoundingClientRect()
    openContextMenu(id, { x: corner.left + MENU_INSET, y: corner.top + MENU_INSET })
  }
  return (
    <button
      type="button"
      {...{ [FILE_ITEM_ATTRIBUTE]: id }}
      className={joinClasses(
        'file-card',
        isSelected && 'file-card-selected',
        isPointedAt && 'file-card-raised',
        isFocused && 'file-card-focused',
      )}
      style={{ left, top, width, height }}
      aria-label={t(selectionMode ? '选择 {0}' : '预览 {0}', name)}
      aria-pressed={selectionMode ? isSelected : undefined}
      aria-haspopup="menu"
      aria-keyshortcuts="Space"
      onClick={() => (selectionMode ? toggleElementSelection(id) : onOpen(element))}
      onKeyDown={openMenuByKey}
      onContextMenu={(event) => {
        event.preventDefault()
        openContextMenu(id, { x: event.clientX, y: event.clientY })
      }}
      onPointerEnter={({ pointerType }) => pointerType !== 'touch' && setHovered(true)}
      onPointerLeave={() => setHovered(false)}
      onFocus={() => setFocus(true)}
      onBlur={() => setFocus(false)}
    >
      <FileThumbnail
        element={element}
        layoutMode={layoutMode}
        frameHeight={height}
        isActive={isHovered || hasFocus}
        onAspectRatioChange={onAspectRatioChange}
      />
      <span className="file-card-kind">{getCanvasAssetExtension(element).toUpperCase() || t('文件')}</span>
      {selectionMode && (
        <span className="file-card-mark">
          {isSelected && <Check size={12} strokeWidth={3} aria-hidden="true" />}
        </span>
      )}
      <span className="file-card-name cut-text" title={name}>
        {name}
      </span>
    </button>
  )
})
