import { resetComposition } from './crop/cropOperations'
import { type EditorTab, editorStore } from './editorStore'
import { resetAdjustments } from './look/adjustmentOperations'
import { resetFilter } from './look/filterOperations'

const resets: Readonly<Record<EditorTab, () => void>> = {
  crop: resetComposition,
  filter: resetFilter,
  adjust: resetAdjustments,
}

export function resetCurrentTab(): void {
  const { activeTab, savingMode } = editorStore.getState()
  if (!savingMode) resets[activeTab]()
}
