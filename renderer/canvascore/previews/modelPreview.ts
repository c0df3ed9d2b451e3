import { runBeside } from '../beside/runBeside'
import type { DrawPreview } from './drawNodePreview'
import { toCanvas } from './previewCard'

const GAME_ASSET_PREVIEW_MAX_BYTES = 128 * 1024 * 1024

/** A still of a 3D model. */
export const renderModelPreview: DrawPreview = async (element, address, signal) => {
  if ((element.asset.size ?? 0) > GAME_ASSET_PREVIEW_MAX_BYTES) return null
  return toCanvas(await runBeside('drawModel', { element, address }, signal))
}
