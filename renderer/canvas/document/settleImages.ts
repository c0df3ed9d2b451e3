import { type BoardBlock, joinBlocks } from '../../canvascore/layout/joinBlocks'
import type { CanvasElement, CanvasImageElement } from '../../canvascore/model/canvasElement'
import { getCanvasBlockPath } from '../../canvascore/organize/canvasGroups'
import { getCanvasFolderPath } from '../../canvascore/organize/organizeEntry'
import { getOrganizedWidth, readCanvasArea } from '../camera/organizedLayout'
import type { CanvasView } from './canvasDocument'

/**
 * The elements, with those images moved that have to move so that each stands with its folder. `placed` are the elements
 * as they were when they got their places, in the same order: what has come behind them, or lay in another folder then,
 * joins the others.
 */
export function settleImages(
  elements: readonly CanvasElement[],
  placed: readonly CanvasElement[],
  { activeFolderPath, arrangement }: CanvasView,
): readonly CanvasElement[] {
  const getPath = (image: CanvasImageElement) =>
    getCanvasBlockPath(image, arrangement.groupKey, activeFolderPath)
  const blocks = new Map<string, { settled: CanvasElement[]; joining: CanvasElement[] } & BoardBlock>()
  /** Of each element, when it stands in a block. */
  const paths: (string | undefined)[] = []
  let next = 0
  for (const [index, element] of elements.entries()) {
    // Some have gone.
    while (next < placed.length && placed[next]?.id !== element.id) next += 1
    const before = placed[next]
    if (element.kind !== 'image') continue
    if (activeFolderPath !== null && getCanvasFolderPath(element) !== activeFolderPath) continue
    const path = getPath(element)
    paths[index] = path
    const isSettled = before === element || (before?.kind === 'image' && getPath(before) === path)
    let block = blocks.get(path)
    if (!block) {
      block = { settled: [], joining: [] }
      blocks.set(path, block)
    }
    block[isSettled ? 'settled' : 'joining'].push(element)
  }
  const { places, shifts } = joinBlocks(blocks, getOrganizedWidth(readCanvasArea()))
  if (places.size === 0 && shifts.size === 0) return elements
  return elements.map((element, index) => {
    const place = places.get(element.id) ?? element
    const shift = shifts.get(paths[index] ?? '')
    const x = place.x + (shift?.x ?? 0)
    const y = place.y + (shift?.y ?? 0)
    return x === element.x && y === element.y ? element : { ...element, x, y }
  })
}
