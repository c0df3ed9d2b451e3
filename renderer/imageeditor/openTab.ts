import { settle } from './crop/cropView'
import { type EditorTab, editorStore } from './editorStore'

/** A closer look belongs to the tab in which it was taken. */
export function openTab(activeTab: EditorTab): void {
  editorStore.setState({ activeTab, isRatioOpen: false, closeUp: null })
  settle()
}
