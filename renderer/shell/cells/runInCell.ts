import type { CellOrder } from './Cell'
import { CellFailure } from './CellFailure'
import { CellSite } from './CellSite'

/** Their processes end by themselves. */
const idle: CellSite[] = []

/**
 * Runs a program in a cell that nobody sees, and answers what it does. A fresh page for each of a thousand cards would
 * take several times as long as drawing them, so that only a failure costs the page.
 */
export async function runInCell(order: CellOrder, signal: AbortSignal): Promise<unknown> {
  const site = idle.pop() ?? new CellSite()
  const { isUsed } = site
  try {
    return await runIn(site, order, signal)
  } catch (error) {
    // An earlier file can be to blame for the end of its process: this one is tried again in another.
    if (!isUsed || !(error instanceof CellFailure)) throw error
    return await runIn(site, order, signal)
  } finally {
    idle.push(site)
  }
}

async function runIn(site: CellSite, order: CellOrder, signal: AbortSignal): Promise<unknown> {
  const cell = site.take(order.program) ?? (await site.load(order.program, signal))
  const close = () => cell.close()
  signal.addEventListener('abort', close)
  try {
    const answer = await cell.run(order)
    site.keep(cell)
    return answer
  } catch (error) {
    // Parts of the work may still go on in it.
    close()
    throw error
  } finally {
    signal.removeEventListener('abort', close)
  }
}
