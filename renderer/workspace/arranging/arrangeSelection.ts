import { fitViewport } from '../../canvas/camera/organizedLayout'
import { setViewportImmediate } from '../../canvas/camera/viewportMotion'
import { canvasDocument, placeElements } from '../../canvas/document/canvasDocument'
import type { Box } from '../../canvascore/layout/bounds'
import { createLocalFolderTidyLayout } from '../../canvascore/layout/createLocalFolderTidyLayout'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { getCanvasBlockPath } from '../../canvascore/organize/canvasGroups'
import { t } from '../../shell/language/t'
import { type Alignment, alignElements, distributeElements } from './alignElements'
import { readBoardArea } from './showView'

type ShowStatus = (text: string) => void

/** Makes a grid of each folder's selected images where they stand, and shows all of them. */
export function organizeSelected(showStatus: ShowStatus): void {
  const images = readSelectedImages()
  if (images.length < 2) return
  const { activeFolderPath, arrangement } = canvasDocument.getState()
  const getPath = (image: CanvasImageElement) =>
    getCanvasBlockPath(image, arrangement.groupKey, activeFolderPath)
  const grids = [...new Set(images.map(getPath))].flatMap((path) => [
    ...createLocalFolderTidyLayout(images.filter((image) => getPath(image) === path)),
  ])
  placeByHand(new Map(grids))
  const viewport = fitViewport(readSelectedImages(), readBoardArea())
  if (viewport) setViewportImmediate(viewport)
  showStatus(t('已整理 {0} 个选中素材', images.length))
}

export function alignSelected(alignment: Alignment, showStatus: ShowStatus): void {
  if (placeByHand(alignElements(readSelectedImages(), alignment))) showStatus(t('已对齐选中素材'))
}

export function distributeSelected(axis: 'horizontal' | 'vertical', showStatus: ShowStatus): void {
  if (!placeByHand(distributeElements(readSelectedImages(), axis))) return
  showStatus(t(axis === 'horizontal' ? '已水平均分选中素材' : '已垂直均分选中素材'))
}

function readSelectedImages(): readonly CanvasImageElement[] {
  const { elements, selectedIds } = canvasDocument.getState()
  const selected = new Set(selectedIds)
  return elements.filter(
    (element): element is CanvasImageElement => element.kind === 'image' && selected.has(element.id),
  )
}

/** Answers whether there was anything to place. */
function placeByHand(places: ReadonlyMap<string, Box> | undefined): boolean {
  if (places) placeElements(places, { byHand: true })
  return Boolean(places)
}
