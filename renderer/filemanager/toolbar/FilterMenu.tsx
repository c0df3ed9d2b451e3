import { useMemo } from 'react'
import type { OrganizeEntry } from '../../canvascore/organize/organizeEntry'
import { Copy, ListFilter } from '../../shell/kit/icons'
import { MenuRow } from '../../shell/kit/MenuRow'
import { t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import { findDuplicateGroups } from '../entries/duplicateFiles'
import { changeFilters } from '../entries/filters'
import { fileManagerStore } from '../fileManagerStore'
import { formatFileManagerCountBadge } from '../viewOptions'
import './FilterMenu.css'
import { ToolbarMenu } from './ToolbarMenu'

export interface FilterMenuProps {
  /** The files among which duplicates are looked for. */
  readonly entries: readonly OrganizeEntry[]
}

export function FilterMenu({ entries }: FilterMenuProps) {
  const duplicateOnly = useStore(fileManagerStore, (state) => state.duplicateOnly)
  return (
    <ToolbarMenu
      name="filter"
      icon={ListFilter}
      label={duplicateOnly ? t('筛选：重复文件') : t('筛选')}
      tooltip={duplicateOnly ? t('重复文件筛选已开启') : t('筛选')}
      active={duplicateOnly}
    >
      <h3>{t('筛选')}</h3>
      <DuplicatesRow entries={entries} duplicateOnly={duplicateOnly} />
    </ToolbarMenu>
  )
}

/** Its files are counted only while the menu is open. */
function DuplicatesRow({ entries, duplicateOnly }: FilterMenuProps & { readonly duplicateOnly: boolean }) {
  const count = useMemo(() => findDuplicateGroups(entries).length, [entries])
  const name = duplicateOnly
    ? t('取消重复文件筛选，显示全部文件')
    : count > 0
      ? t('筛选重复文件，共 {0} 组', count)
      : t('没有重复文件')
  return (
    <MenuRow
      icon={Copy}
      aria-label={name}
      aria-pressed={duplicateOnly}
      disabled={!duplicateOnly && count === 0}
      end={
        <span className="filter-menu-count even-figures">
          {count > 0 ? t('{0} 组', formatFileManagerCountBadge(count)) : t('无')}
        </span>
      }
      onClick={() => {
        changeFilters({ duplicateOnly: !duplicateOnly })
        fileManagerStore.setState({ openMenu: null })
      }}
    >
      {duplicateOnly ? t('显示全部文件') : t('重复文件')}
    </MenuRow>
  )
}
