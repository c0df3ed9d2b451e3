import type { CellProgram } from '../cells/CellHost'

/** What can be asked of a cell. Each comes with the libraries that it needs, and only when it is first asked for. */
export const cellPrograms: Readonly<Record<string, () => Promise<CellProgram>>> = {
  drawCard: async () => (await import('../../canvascore/previews/drawCard')).drawCard as CellProgram,
  drawDrawing: async () => (await import('../../preview/cells/showDrawing')).drawDrawing as CellProgram,
  showContent: async () => (await import('../../preview/cells/showContent')).showContent as CellProgram,
  showDrawing: async () => (await import('../../preview/cells/showDrawing')).showDrawing as CellProgram,
}
