import type {
  ImageEditorFilterPalette,
  ImageEditorFilterPreset,
} from '../../../contracts/imageedit/imageEditorRecords'
import { changeEdit, commitEdit } from '../editorHistory'
import { editorStore, NO_FILTER } from '../editorStore'

/** Choosing the same preset again brings back its full intensity and keeps its colours. */
export function selectFilterPreset(preset: ImageEditorFilterPreset): void {
  const { edit, savingMode } = editorStore.getState()
  if (savingMode) return
  const palette = (preset === edit.filter.preset && edit.filter.palette) || NO_FILTER.palette
  changeEdit({ filter: { preset, intensity: 100, palette } })
  commitEdit()
}

export function updateFilterPalette(palette: ImageEditorFilterPalette): void {
  changeEdit({ filter: { ...editorStore.getState().edit.filter, palette } })
}

export function changeIntensity(intensity: number): void {
  changeEdit({ filter: { ...editorStore.getState().edit.filter, intensity } })
}

export function resetFilter(): void {
  editorStore.setState({ activeTuningPreset: null })
  changeEdit({ filter: NO_FILTER })
  commitEdit()
}
