import type { CellEndReason, CellFile, DesktopCells, DesktopPage, ReadNames } from '../DesktopShell'
import { Events } from '../Events'
import { Cell } from './Cell'

interface CellEvents {
  ended: [page: DesktopPage, cell: string, reason: CellEndReason]
}

/** All open cells, each with the page that has opened it. */
export class Cells extends Events<CellEvents> implements DesktopCells {
  private readonly open_ = new Map<string, Cell>()
  private readNames: ReadNames = async () => []

  handleNames(readNames: ReadNames): void {
    this.readNames = readNames
  }

  open(page: DesktopPage): string {
    const cell = new Cell(page, (path) => this.readNames(path))
    this.open_.set(cell.name, cell)
    return cell.name
  }

  setFile(page: DesktopPage, name: string, file: CellFile): void {
    this.findOf(page, name)?.setFile(file)
  }

  close(page: DesktopPage, name: string): void {
    if (this.findOf(page, name)) this.open_.delete(name)
  }

  closeAllOf(page: DesktopPage): void {
    for (const cell of this.list()) if (cell.page === page) this.open_.delete(cell.name)
  }

  list(): readonly Cell[] {
    return [...this.open_.values()]
  }

  /** The cell that lives at this host of an address. */
  find(host: string | undefined): Cell | undefined {
    return this.open_.get(host?.replace(/\.localhost$/, '') ?? '')
  }

  tellEnd(cell: Cell, reason: CellEndReason): void {
    if (!this.open_.delete(cell.name)) return
    this.emit('ended', cell.page, cell.name, reason)
  }

  private findOf(page: DesktopPage, name: string): Cell | undefined {
    const cell = this.open_.get(name)
    return cell?.page === page ? cell : undefined
  }
}
