import { memo } from 'react'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import type { OrganizeEntry } from '../../canvascore/organize/organizeEntry'
import type { CanvasImageLayoutMode } from '../../canvascore/organize/sortPreference'
import { Check } from '../../shell/kit/icons'
import { joinClasses } from '../../shell/kit/joinClasses'
import './FileManagerCard.css'
import { FileThumbnail } from './FileThumbnail'
import { useFileItem } from './useFileItem'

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
  const item = useFileItem(element, onOpen)
  return (
    <button
      type="button"
      {...item.buttonProps}
      className={joinClasses(
        'file-card',
        item.isSelected && 'file-card-selected',
        item.isPointedAt && 'file-card-raised',
        item.isFocused && 'file-card-focused',
      )}
      style={{ left, top, width, height }}
    >
      <FileThumbnail
        element={element}
        layoutMode={layoutMode}
        frameHeight={height}
        isActive={item.isActive}
        onAspectRatioChange={onAspectRatioChange}
      />
      <span className="file-card-kind">{item.kind}</span>
      {item.selectionMode && (
        <span className="file-card-mark">
          {item.isSelected && <Check size={12} strokeWidth={3} aria-hidden="true" />}
        </span>
      )}
      <span className="file-card-name cut-text" title={item.name}>
        {item.name}
      </span>
    </button>
  )
})
