import { Home01, LayoutLeft, Plus } from '../../shell/kit/icons'
import { ToolButton } from '../../shell/kit/ToolButton'
import { Tooltip } from '../../shell/kit/Tooltip'
import { t } from '../../shell/language/t'
import './HeaderControls.css'

export interface HeaderControlsProps {
  readonly isSidebarOpen: boolean
  onToggleSidebar(): void
  onBack(): void
  readonly createLabel: string
  onCreateProject(): void
}

/** The three buttons at the window's top left corner. */
export function HeaderControls({
  isSidebarOpen,
  onToggleSidebar,
  onBack,
  createLabel,
  onCreateProject,
}: HeaderControlsProps) {
  const sidebarLabel = isSidebarOpen ? t('收起侧边栏') : t('展开侧边栏')
  return (
    <div className="header-controls">
      <Tooltip content={sidebarLabel}>
        <ToolButton
          size="sm"
          icon={LayoutLeft}
          aria-label={sidebarLabel}
          aria-expanded={isSidebarOpen}
          onClick={onToggleSidebar}
        />
      </Tooltip>
      <Tooltip content={t('返回首页')}>
        <ToolButton size="sm" icon={Home01} aria-label={t('返回首页')} onClick={onBack} />
      </Tooltip>
      <Tooltip content={createLabel}>
        <ToolButton size="sm" icon={Plus} aria-label={createLabel} onClick={onCreateProject} />
      </Tooltip>
    </div>
  )
}
