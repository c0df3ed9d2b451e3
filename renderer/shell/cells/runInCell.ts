import { Cell, CellFailure, type CellOrder } from './Cell'

const MOST_IDLE = 2
const IDLE_MILLISECONDS = 20_000

interface IdleCell {
  readonly cell: Cell
  readonly closing: ReturnType<typeof setTimeout>
}

const idle: IdleCell[] = []

/** Runs a program in a cell that nobody sees, and answers what it does. Good cells are kept a while for the next file. */
export async function runInCell(order: CellOrder, signal: AbortSignal): Promise<unknown> {
  try {
    return await runIn(takeIdle() ?? openUnseen(), order, signal)
  } catch (error) {
    const isBlameless = error instanceof CellFailure && error.reason === 'lost'
    if (!isBlameless || signal.aborted) throw error
    return runIn(openUnseen(), order, signal)
  }
}

async function runIn(cell: Cell, order: CellOrder, signal: AbortSignal): Promise<unknown> {
  const close = () => cell.close()
  signal.addEventListener('abort', close)
  try {
    const answer = await cell.run(order)
    cell.rest(null)
    keepIdle(cell)
    return answer
  } catch (error) {
    // Parts of the work may still go on in it.
    close()
    throw error
  } finally {
    signal.removeEventListener('abort', close)
  }
}

function takeIdle(): Cell | undefined {
  const last = idle.pop()
  clearTimeout(last?.closing)
  return last?.cell
}

function keepIdle(cell: Cell): void {
  if (idle.length >= MOST_IDLE) {
    cell.close()
    return
  }
  const remove = () => {
    const place = idle.findIndex((other) => other.cell === cell)
    if (place < 0) return
    clearTimeout(idle[place]?.closing)
    idle.splice(place, 1)
    cell.close()
  }
  cell.onEnd = remove
  idle.push({ cell, closing: setTimeout(remove, IDLE_MILLISECONDS) })
}

function openUnseen(): Cell {
  const cell = new Cell(document.body)
  cell.frame.style.cssText = 'position:fixed;width:1px;height:1px;border:0;visibility:hidden'
  cell.frame.inert = true
  cell.frame.ariaHidden = 'true'
  return cell
}
