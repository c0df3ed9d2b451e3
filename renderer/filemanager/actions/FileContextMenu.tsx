import { useEffect, useMemo } from 'react'
import { getCanvasAssetName, type OrganizeEntry } from '../../canvascore/organize/organizeEntry'
import { ContextMenu, type ContextMenuItem } from '../../shell/kit/ContextMenu'
import { t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import type { FileManagerViewProps } from '../FileManagerViewProps'
import { fileManagerStore, type Point } from '../fileManagerStore'
import { findSelectedEntries } from '../selection/selection'
import { fileActions, runFileAction } from './fileActions'

/** Opens the menu of a file. A file that is not chosen yet becomes the only chosen one. */
export function openContextMenu(elementId: string, { x, y }: Point): void {
  fileManagerStore.setState(({ selectedElementIds }) => ({
    openMenu: null,
    contextMenu: { elementId, x, y },
    selectedElementIds: selectedElementIds.has(elementId) ? selectedElementIds : new Set([elementId]),
  }))
}

export function closeContextMenu(): void {
  if (fileManagerStore.getState().contextMenu) fileManagerStore.setState({ contextMenu: null })
}

export interface FileContextMenuProps {
  readonly host: FileManagerViewProps
  readonly currentEntries: readonly OrganizeEntry[]
}

/** The menu of a file at the pointer. */
export function FileContextMenu({ host, currentEntries }: FileContextMenuProps) {
  const place = useStore(fileManagerStore, (state) => state.contextMenu)
  const selectedElementIds = useStore(fileManagerStore, (state) => state.selectedElementIds)
  const element = useMemo(
    () => place && host.elements.find(({ id }) => id === place.elementId),
    [place, host.elements],
  )

  // What can be done with one file is not offered for several.
  const isBatch = place !== null && findSelectedEntries(currentEntries, selectedElementIds).length > 1
  const items: ContextMenuItem[] =
    !element || isBatch
      ? []
      : fileActions.map((action) => ({
          id: action.id,
          label: t(action.label),
          icon: action.icon,
          run: () => runFileAction(action, element, host),
        }))

  const hasItems = items.length > 0
  useEffect(() => {
    if (place && !hasItems) closeContextMenu()
  }, [place, hasItems])
  return (
    <ContextMenu
      place={hasItems ? place : null}
      items={items}
      label={element ? t('更多{0}操作', getCanvasAssetName(element)) : undefined}
      onClose={closeContextMenu}
    />
  )
}
