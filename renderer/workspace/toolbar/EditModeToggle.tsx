import { toggleEditMode, useEditMode } from '../../canvas/interaction/editMode'
import { Pencil } from '../../shell/kit/icons'
import { ToolButton } from '../../shell/kit/ToolButton'
import { Tooltip } from '../../shell/kit/Tooltip'
import { t } from '../../shell/language/t'

/** Switches between looking at the board and moving and connecting what is on it. */
export function EditModeToggle() {
  const isEditing = useEditMode()
  return (
    <Tooltip
      content={
        isEditing ? t('编辑模式已开启：可拖动素材，拖动画布空白处框选') : t('素材已锁定：拖动画布空白处框选')
      }
    >
      <ToolButton
        icon={Pencil}
        active={isEditing}
        aria-label={isEditing ? t('编辑模式') : t('浏览模式')}
        aria-pressed={isEditing}
        onClick={toggleEditMode}
      />
    </Tooltip>
  )
}
