import { Home01, LayoutLeft, Plus } from '../../shell/kit/icons'
import { ToolButton } from '../../shell/kit/ToolButton'
import { Tooltip } from '../../shell/kit/Tooltip'
import { t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import { fileManagerStore } from '../fileManagerStore'
import './HeaderControls.css'
import { toggleSidebar } from './sidebarSize'

export interface HeaderControlsProps {
  onBack(): void
  onCreateProject(): void
}

/** The three buttons at the window's top left corner. */
export function HeaderControls({ onBack, onCreateProject }: HeaderControlsProps) {
  const isSidebarOpen = useStore(fileManagerStore, (state) => state.sidebarOpen)
  const sidebarLabel = isSidebarOpen ? t('收起侧边栏') : t('展开侧边栏')
  return (
    <div className="header-controls">
      <Tooltip content={sidebarLabel}>
        <ToolButton
          size="sm"
          icon={LayoutLeft}
          aria-label={sidebarLabel}
          aria-expanded={isSidebarOpen}
          onClick={toggleSidebar}
        />
      </Tooltip>
      <Tooltip content={t('返回首页')}>
        <ToolButton size="sm" icon={Home01} aria-label={t('返回首页')} onClick={onBack} />
      </Tooltip>
      <Tooltip content={t('导入空间')}>
        <ToolButton size="sm" icon={Plus} aria-label={t('导入空间')} onClick={onCreateProject} />
      </Tooltip>
    </div>
  )
}
