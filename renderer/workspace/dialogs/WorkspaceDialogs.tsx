import { getCanvasAssetName } from '../../canvascore/organize/organizeEntry'
import { ConfirmDialog } from '../../shell/kit/ConfirmDialog'
import { t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import type { AssetCanvasRuntime } from '../AssetCanvasRuntime'
import {
  cancelDeleteSelection,
  cancelDeleteSource,
  confirmDeleteSelection,
  confirmDeleteSource,
} from '../actions/deleteAssets'
import { workspaceStore } from '../workspaceStore'
import { BoardTour } from './BoardTour'
import { ClearCanvasDialog } from './ClearCanvasDialog'

interface Props {
  readonly host: AssetCanvasRuntime
}

/** The questions that are asked before something leaves the board or the disk. */
export function WorkspaceDialogs({ host }: Props) {
  return (
    <>
      <DeleteSelectionDialog host={host} />
      <DeleteSourceDialog host={host} />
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

function DeleteSourceDialog({ host }: Props) {
  const element = useStore(workspaceStore, (state) => state.pendingDeleteSource)
  const isDeleting = useStore(workspaceStore, (state) => state.deletingSource)
  return (
    <ConfirmDialog
      open={element !== null}
      title={t('移至回收站')}
      description={
        <>
          {t('确定将')} 「<b>{(element && getCanvasAssetName(element)) || t('当前文件')}</b>」{' '}
          {t('移至系统回收站吗？之后可以从回收站恢复。')}
        </>
      }
      confirmLabel={t('移至回收站')}
      confirmLoading={isDeleting}
      onConfirm={() => confirmDeleteSource(host)}
      onClose={cancelDeleteSource}
    />
  )
}
