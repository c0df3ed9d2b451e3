import type { CellOrder } from './Cell'
import { CellSite } from './CellSite'

/** Their processes end by themselves. */
const idle: CellSite[] = []

/** Runs a program in a cell that nobody sees, and answers what it does. */
export async function runInCell(order: CellOrder, signal: AbortSignal): Promise<unknown> {
  const site = idle.pop() ?? new CellSite()
  const cell = await site.find(order.program)
  site.take(cell)
  const close = () => cell.close()
  signal.addEventListener('abort', close)
  // The next file finds its page ready.
  site.expect([order.program])
  try {
    return await cell.run(order)
  } finally {
    signal.removeEventListener('abort', close)
    close()
    site.expect([])
    idle.push(site)
  }
}
