import { clearCanvas } from '../../canvas/document/canvasDocument'
import { ConfirmDialog } from '../../shell/kit/ConfirmDialog'
import { t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import { workspaceStore } from '../workspaceStore'

const close = () => workspaceStore.setState({ clearConfirmOpen: false })

/** Asks before everything leaves the board. No control leads here yet. */
export function ClearCanvasDialog() {
  const isOpen = useStore(workspaceStore, (state) => state.clearConfirmOpen)
  return (
    <ConfirmDialog
      open={isOpen}
      title={t('清空画布')}
      description={t('确定移除当前画布上的全部素材和连线吗？')}
      confirmLabel={t('确认清空')}
      onConfirm={() => {
        clearCanvas()
        close()
      }}
      onClose={close}
    />
  )
}
