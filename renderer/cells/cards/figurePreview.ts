import { drawFigure } from '../figures/drawFigure'
import type { DrawPreview } from './drawCard'

export const renderSpinePreview: DrawPreview = (element, address) => drawFigure({ element, address })
