import type {
  ImageEditorFilterPalette,
  ImageEditorFilterPreset,
} from '../../../contracts/imageedit/imageEditorRecords'
import { changeEdit, commitEdit } from '../editorHistory'
import { editorStore } from '../editorStore'

const NEUTRAL: ImageEditorFilterPalette = { x: 0, y: 0 }

/** Choosing the same preset again brings back its full intensity and keeps its colours. */
export function selectFilterPreset(preset: ImageEditorFilterPreset): void {
  const { edit, savingMode } = editorStore.getState()
  if (savingMode) return
  const palette = (preset === edit.filter.preset && edit.filter.palette) || NEUTRAL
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
  changeEdit({ filter: { preset: 'original', intensity: 100, palette: NEUTRAL } })
  commitEdit()
}
