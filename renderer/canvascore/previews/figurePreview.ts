import { runBeside } from '../beside/runBeside'
import type { DrawPreview } from './drawNodePreview'
import { toCanvas } from './previewCard'

/** A figure as it stands before it moves. */
export const renderSpinePreview: DrawPreview = async (element, address, signal) =>
  toCanvas(await runBeside('drawFigure', { element, address }, signal))
