import { ToolMenu, type ToolMenuProps } from '../../shell/kit/ToolMenu'
import { useStore } from '../../shell/store/createStore'
import { fileManagerStore, type ToolbarMenuName } from '../fileManagerStore'

export function ToolbarMenu(props: Omit<ToolMenuProps<ToolbarMenuName>, 'openMenu' | 'onOpenMenu'>) {
  const openMenu = useStore(fileManagerStore, (state) => state.openMenu)
  return (
    <ToolMenu
      {...props}
      openMenu={openMenu}
      onOpenMenu={(openMenu) => fileManagerStore.setState({ openMenu })}
    />
  )
}
