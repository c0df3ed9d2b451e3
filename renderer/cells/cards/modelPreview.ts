import { drawModel } from '../models/drawModel'
import type { DrawPreview } from './drawCard'

const GAME_ASSET_PREVIEW_MAX_BYTES = 128 * 1024 * 1024

/** A still of a 3D model. */
export const renderModelPreview: DrawPreview = async (element, address) =>
  (element.asset.size ?? 0) > GAME_ASSET_PREVIEW_MAX_BYTES ? null : drawModel({ element, address })
