import { useEffect } from 'react'
import { TrashDialog } from '../../preview/trash/TrashDialog'
import { ConfirmDialog } from '../../shell/kit/ConfirmDialog'
import { t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import type { AssetCanvasRuntime } from '../AssetCanvasRuntime'
import { cancelDeleteSelection, confirmDeleteSelection, followTrash } from '../actions/deleteAssets'
import { workspaceStore } from '../workspaceStore'
import { BoardTour } from './BoardTour'
import { ClearCanvasDialog } from './ClearCanvasDialog'

interface Props {
  readonly host: AssetCanvasRuntime
}

/** The questions that are asked before something leaves the board or the disk. */
export function WorkspaceDialogs({ host }: Props) {
  useEffect(followTrash, [])
  return (
    <>
      <DeleteSelectionDialog host={host} />
      <TrashDialog />
      <ClearCanvasDialog />
      <BoardTour />
    </>
  )
}

function DeleteSelectionDialog({ host }: Props) {
  const count = useStore(workspaceStore, (state) => state.pendingDeleteSelectionIds.length)
  return (
    <ConfirmDialog
      open={count > 0}
      title={t('删除所选素材')}
      description={t('确定从画布删除这 {0} 个素材吗？源文件不会被删除。', count)}
      confirmLabel={t('确认删除')}
      onConfirm={() => confirmDeleteSelection(host)}
      onClose={cancelDeleteSelection}
    />
  )
}
