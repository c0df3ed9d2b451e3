import type { CellProgram } from './CellHost'
import { showBy } from './preview/showContent'
import { drawDrawing, showDrawing } from './preview/showDrawing'
import { TextDocument } from './preview/TextDocument'

/**
 * What can be asked of a cell. Each file has a fresh page, for which the engine keeps no scripts: so most of this comes
 * in one piece, and only large libraries when they are asked for.
 */
export const cellPrograms: Readonly<Record<string, () => Promise<CellProgram>>> = {
  drawCard: async () => (await import('./cards/drawCard')).drawCard as CellProgram,
  drawDrawing: async () => drawDrawing as CellProgram,
  showDrawing: async () => showDrawing as CellProgram,
  showFigure: async () => showBy((await import('./preview/FigurePlayer')).FigurePlayer),
  showModel: async () => showBy((await import('./preview/ModelView')).ModelView),
  showPdf: async () => (await import('./preview/showPdf')).showPdf,
  showText: async () => showBy(TextDocument),
}
