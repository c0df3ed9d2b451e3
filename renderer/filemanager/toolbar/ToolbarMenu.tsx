import type { ReactNode } from 'react'
import type { IconComponent } from '../../shell/kit/createIcon'
import { Popover } from '../../shell/kit/Popover'
import { ToolButton } from '../../shell/kit/ToolButton'
import { Tooltip } from '../../shell/kit/Tooltip'
import { useStore } from '../../shell/store/createStore'
import { fileManagerStore, type ToolbarMenuName } from '../fileManagerStore'

export interface ToolbarMenuProps {
  readonly name: ToolbarMenuName
  readonly icon: IconComponent
  readonly label: string
  /** The label when absent. */
  readonly tooltip?: string
  /** What the menu sets is at work. */
  readonly active?: boolean
  readonly children: ReactNode
}

/** A button of the toolbar with its menu. Of all these menus, one is open at most. */
export function ToolbarMenu({ name, icon, label, tooltip = label, active, children }: ToolbarMenuProps) {
  const openMenu = useStore(fileManagerStore, (state) => state.openMenu)
  return (
    <Tooltip content={tooltip} disabled={openMenu !== null}>
      <Popover
        open={openMenu === name}
        onOpenChange={(open) => fileManagerStore.setState({ openMenu: open ? name : null })}
        trigger={<ToolButton icon={icon} aria-label={label} active={active} />}
      >
        {children}
      </Popover>
    </Tooltip>
  )
}
