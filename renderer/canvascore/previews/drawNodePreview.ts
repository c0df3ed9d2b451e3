import { getAtlasNames, getTextureStems } from '../../../contracts/assets/atlasNames'
import { CellFailure } from '../../shell/cells/Cell'
import { runInCell } from '../../shell/cells/runInCell'
import type { CanvasImageElement } from '../model/canvasElement'
import { toCellElement } from './cellElement'
import type { CardOrder, DrawnCard } from './drawCard'
import { foundKinds } from './foundKinds'
import type { CanvasNodePreviewKind } from './nodePreviewKind'
import { toCanvas } from './previewCard'
import { isRefused, rememberRefusal } from './refusedFiles'

/** Of one file, in milliseconds. */
const MOST_WORK = 5000

/**
 * Draws the picture of a file that has none of its own, of 640 × 440 pixels. Fails, or answers null, when there is
 * none. The signal comes when nobody waits any longer.
 */
export async function drawNodePreview(
  kind: CanvasNodePreviewKind,
  element: CanvasImageElement,
  address: string,
  signal: AbortSignal,
): Promise<HTMLCanvasElement | null> {
  // The engine plays sounds in a process of its own already.
  if (kind === 'audio') return (await import('./audioPreview')).renderAudioPreview(address)
  if (isRefused(address)) return null
  const drawn = await drawInCell(kind, element, address, MOST_WORK, signal).catch((error) => {
    if (error instanceof CellFailure) rememberRefusal(address, error.reason)
    throw error
  })
  if (typeof drawn !== 'string') return drawn
  const picture = await drawNodePreview(drawn, element, address, signal)
  // Without its pictures, a figure can only be read as a text.
  if (picture) foundKinds.setState({ [address]: drawn })
  return picture
}

/** The same for a file that somebody has opened, with as much time as given, in milliseconds of work. */
export async function drawInCell(
  kind: CanvasNodePreviewKind,
  element: CanvasImageElement,
  address: string,
  mostWork: number,
  signal: AbortSignal,
): Promise<HTMLCanvasElement | CanvasNodePreviewKind | null> {
  const input: CardOrder = { kind, element: toCellElement(element), address }
  const companions = listCompanions(kind, element.asset.sourceRelativePath ?? '')
  const order = { program: 'drawCard', input, address, companions, mostWork }
  const drawn = (await runInCell(order, signal)) as DrawnCard | CanvasNodePreviewKind | null
  return drawn === null || typeof drawn === 'string' ? drawn : toCanvas(drawn.picture, drawn.hasWords)
}

/** Figures have files whose names follow from their own. */
function listCompanions(kind: CanvasNodePreviewKind, path: string): readonly string[] {
  if (kind === 'spine') return getAtlasNames(path)
  return kind === 'dragonbones' ? getTextureStems(path).map((stem) => `${stem}.png`) : []
}
