import { useEditMode } from '../../canvas/interaction/editMode'
import { ToolbarStrip } from '../../filemanager/toolbar/ToolbarStrip'
import { Map as MapPicture, WandSparkles } from '../../shell/kit/icons'
import { ToolButton } from '../../shell/kit/ToolButton'
import { Tooltip } from '../../shell/kit/Tooltip'
import { t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import { EDIT_MODE_TOGGLE_VISIBLE, FOLDER_IMPORT_ENABLED, SHOW_CANVAS_VIEWS } from '../../shell/switches'
import type { AssetCanvasRuntime } from '../AssetCanvasRuntime'
import { organizeFolderLayout } from '../arranging/arrangeElements'
import { FolderImport } from '../importing/FolderImport'
import { workspaceStore } from '../workspaceStore'
import { EditModeToggle } from './EditModeToggle'
import { RelationshipGuides } from './RelationshipGuides'
import { ViewsMenu } from './ViewsMenu'
import { GroupMenu, LayoutMenu, SortMenu } from './WorkspaceMenus'
import { ZoomMenu } from './ZoomMenu'

/** The strip at the top right: how the board is arranged, and from where it is seen. */
export function WorkspaceToolbar({ host }: { readonly host: AssetCanvasRuntime }) {
  const isMinimapOpen = useStore(workspaceStore, (state) => state.isMinimapOpen)
  const isMenuOpen = useStore(workspaceStore, (state) => state.openMenu !== null)
  const isEditing = useEditMode()
  const isLocked = host.elements.length === 0 || host.importState !== null
  const minimapLabel = isMinimapOpen ? t('隐藏小地图') : t('显示小地图')
  return (
    <ToolbarStrip>
      {EDIT_MODE_TOGGLE_VISIBLE && <EditModeToggle />}
      {isEditing && <RelationshipGuides />}
      {FOLDER_IMPORT_ENABLED && <FolderImport host={host} />}
      <Tooltip content={t('整理布局')} disabled={isMenuOpen}>
        <ToolButton
          icon={WandSparkles}
          aria-label={t('整理布局')}
          disabled={isLocked}
          onClick={() => organizeFolderLayout(host.onStatus)}
        />
      </Tooltip>
      <LayoutMenu onStatus={host.onStatus} disabled={isLocked} />
      <GroupMenu onStatus={host.onStatus} />
      <SortMenu onStatus={host.onStatus} />
      {SHOW_CANVAS_VIEWS && <ViewsMenu onStatus={host.onStatus} />}
      <hr />
      <Tooltip content={minimapLabel} disabled={isMenuOpen}>
        <ToolButton
          icon={MapPicture}
          active={isMinimapOpen}
          aria-label={minimapLabel}
          aria-pressed={isMinimapOpen}
          onClick={() => workspaceStore.setState({ isMinimapOpen: !isMinimapOpen })}
        />
      </Tooltip>
      <ZoomMenu />
    </ToolbarStrip>
  )
}
