import type { Box } from '../../canvascore/layout/bounds'
import { type BoardBlock, joinBlocks } from '../../canvascore/layout/joinBlocks'
import type { CanvasElement, CanvasImageElement } from '../../canvascore/model/canvasElement'
import { getCanvasBlockPath } from '../../canvascore/organize/canvasGroups'
import { getCanvasFolderPath } from '../../canvascore/organize/organizeEntry'
import { getOrganizedWidth, readCanvasArea } from '../camera/organizedLayout'
import type { CanvasView } from './canvasDocument'

/**
 * The new places of the images that have to move so that each stands with its folder. `placed` are the elements as they
 * were when they got their places, in the same order: what has come behind them, or lay in another folder then, joins the
 * others.
 */
export function settleImages(
  elements: readonly CanvasElement[],
  placed: readonly CanvasElement[],
  { activeFolderPath, arrangement }: CanvasView,
): ReadonlyMap<string, Box> {
  const getPath = (image: CanvasImageElement) =>
    getCanvasBlockPath(image, arrangement.groupKey, activeFolderPath)
  const blocks = new Map<string, { settled: CanvasElement[]; joining: CanvasElement[] } & BoardBlock>()
  let next = 0
  for (const element of elements) {
    // Some have gone.
    while (next < placed.length && placed[next]?.id !== element.id) next += 1
    const before = placed[next]
    if (element.kind !== 'image') continue
    if (activeFolderPath !== null && getCanvasFolderPath(element) !== activeFolderPath) continue
    const path = getPath(element)
    const isSettled = before === element || (before?.kind === 'image' && getPath(before) === path)
    let block = blocks.get(path)
    if (!block) {
      block = { settled: [], joining: [] }
      blocks.set(path, block)
    }
    block[isSettled ? 'settled' : 'joining'].push(element)
  }
  return joinBlocks(blocks, getOrganizedWidth(readCanvasArea()))
}
