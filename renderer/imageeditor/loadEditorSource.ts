import { UserError } from '../../contracts/language/UserError'
import { desktopApi } from '../shell/desktopApi'
import { readErrorText } from '../shell/language/readErrorText'
import { t } from '../shell/language/t'
import { showCrop } from './crop/cropView'
import { createFirstEdit, editorStore, isDirty } from './editorStore'

/** Loads the asset's working version, and follows it until there are edits. The returned function ends this. */
export function loadEditorSource(projectId: string, assetId: string): () => void {
  let isWanted = true
  const load = async () => {
    const result = await desktopApi.getImageEditorSource({ assetId })
    if (result.source.projectId !== projectId) throw new UserError('素材不属于当前空间')
    const state = editorStore.getState()
    const isShown = JSON.stringify(result.source) === JSON.stringify(state.result?.source)
    if (!isWanted || isShown || isDirty(state)) return
    const edit = createFirstEdit(result.source)
    editorStore.setState({
      result,
      edit,
      history: [edit],
      historyIndex: 0,
      hasPictureFailed: false,
      isLoading: false,
    })
    showCrop()
  }
  const loadAgain = () => {
    const state = editorStore.getState()
    // If the newer version can't be read, the earlier one stays on the stage.
    if (!state.isLoading && !isDirty(state)) load().catch(() => {})
  }

  editorStore.setState({ isLoading: true, error: '' })
  load().catch((error) => {
    if (isWanted) editorStore.setState({ isLoading: false, error: readErrorText(error, t('图片读取失败')) })
  })
  const stopListening = desktopApi.onScanProgress((scan) => {
    // Large TIFFs take long to draw, so a hidden window doesn't follow each save, but waits for the focus.
    if (scan.projectId === projectId && scan.status === 'completed' && !document.hidden) loadAgain()
  })
  window.addEventListener('focus', loadAgain)
  return () => {
    isWanted = false
    stopListening()
    window.removeEventListener('focus', loadAgain)
  }
}
