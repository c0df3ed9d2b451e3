import type { MessageKey } from '../../../contracts/language/english'
import { canvasDocument } from '../../canvas/document/canvasDocument'
import {
  type CanvasGroupKey,
  type CanvasImageLayoutMode,
  DEFAULT_CANVAS_VIEW_GROUP_KEY,
} from '../../canvascore/organize/sortPreference'
import { LayoutChoices } from '../../filemanager/toolbar/LayoutMenu'
import { SORT_OPTIONS } from '../../filemanager/viewOptions'
import { ArrowDown, ArrowUp, ArrowUpDown, FolderTree, LayoutGrid } from '../../shell/kit/icons'
import { MenuRow } from '../../shell/kit/MenuRow'
import { ToolMenu, type ToolMenuProps } from '../../shell/kit/ToolMenu'
import { t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import type { AssetCanvasRuntime } from '../AssetCanvasRuntime'
import { applyImageLayout, applyOrganize, applySort, GROUP_LABELS } from '../arranging/arrangeElements'
import { type WorkspaceMenuName, workspaceStore } from '../workspaceStore'
import './WorkspaceMenus.css'

type Host = Pick<AssetCanvasRuntime, 'onStatus'>

const LAYOUT_MODES = [
  { value: 'square', label: '网格' },
  { value: 'equal-height', label: '自适应' },
  { value: 'masonry', label: '瀑布流' },
] as const satisfies readonly { readonly value: CanvasImageLayoutMode; readonly label: MessageKey }[]

const groupKeys = Object.keys(GROUP_LABELS) as CanvasGroupKey[]

export function LayoutMenu({ onStatus, disabled }: Host & { readonly disabled: boolean }) {
  const arrangement = useStore(canvasDocument, (state) => state.arrangement)
  return (
    <WorkspaceMenu name="layout" icon={LayoutGrid} label={t('布局选项')} disabled={disabled}>
      <LayoutChoices
        {...arrangement}
        modes={LAYOUT_MODES}
        onChange={(change) => applyImageLayout(change, onStatus)}
      />
    </WorkspaceMenu>
  )
}

export function GroupMenu({ onStatus }: Host) {
  const { groupKey } = useStore(canvasDocument, (state) => state.arrangement)
  return (
    <WorkspaceMenu
      name="group"
      icon={FolderTree}
      label={t('分组')}
      active={groupKey !== DEFAULT_CANVAS_VIEW_GROUP_KEY}
    >
      <h3>{t('分组方式')}</h3>
      {groupKeys.map((key) => (
        <MenuRow
          key={key}
          chosen={key === groupKey}
          onClick={() => applyOrganize({ groupKey: key }, onStatus)}
        >
          {t(GROUP_LABELS[key])}
        </MenuRow>
      ))}
    </WorkspaceMenu>
  )
}

export function SortMenu({ onStatus }: Host) {
  const { key, direction } = useStore(canvasDocument, (state) => state.arrangement)
  const Direction = direction === 'asc' ? ArrowUp : ArrowDown
  return (
    <WorkspaceMenu name="sort" icon={ArrowUpDown} label={t('排序')}>
      <h3>{t('排序方式')}</h3>
      {SORT_OPTIONS.map(({ value, label }) => (
        <MenuRow
          key={value}
          aria-pressed={value === key}
          end={value === key && <Direction size={15} aria-label={t(direction === 'asc' ? '升序' : '降序')} />}
          onClick={() => applySort(value, onStatus)}
        >
          {t(label)}
        </MenuRow>
      ))}
      <p className="workspace-menu-note">{t('再次点击当前项可切换升/降序')}</p>
    </WorkspaceMenu>
  )
}

export function WorkspaceMenu(props: Omit<ToolMenuProps<WorkspaceMenuName>, 'openMenu' | 'onOpenMenu'>) {
  const openMenu = useStore(workspaceStore, (state) => state.openMenu)
  return (
    <ToolMenu
      {...props}
      openMenu={openMenu}
      onOpenMenu={(openMenu) => workspaceStore.setState({ openMenu })}
    />
  )
}
