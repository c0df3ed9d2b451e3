import { drawFigure } from '../figures/drawFigure'
import type { DrawPreview } from './drawCard'

/** A figure as it stands before it moves. */
export const renderSpinePreview: DrawPreview = (element, address) => drawFigure({ element, address })
