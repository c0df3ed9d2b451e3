import { type BrowserProcess, evaluate } from '../browser/BrowserProcess'

const MOST_ROUNDS = 20
const WORK = 'for (const start = performance.now(); performance.now() < start + 20; );'

/**
 * Finds the process of a page that still answers. The engine doesn't tell it, but it tells how long each process has
 * worked, and the page knows that of its own.
 */
export async function findProcess(browser: BrowserProcess, targetId: string): Promise<number | undefined> {
  const { whole } = browser
  const { sessionId } = await whole.send('Target.attachToTarget', { targetId, flatten: true })
  const session = browser.openSession(sessionId)
  await session.send('Performance.enable')
  let found: readonly number[] = []
  for (let round = 0; round < MOST_ROUNDS && found.length !== 1; round += 1) {
    // Another one has worked as long by chance.
    if (found.length > 1) await evaluate(session, WORK)
    const before = await readWorkTimes(browser)
    const { metrics } = await session.send('Performance.getMetrics')
    const after = await readWorkTimes(browser)
    const own = (metrics as Metric[]).find(({ name }) => name === 'ProcessTime')?.value ?? Number.NaN
    const isLikely = (id: number) => (before.get(id) ?? 0) <= own && own <= (after.get(id) ?? 0)
    const known = found
    found = [...after.keys()].filter((id) => isLikely(id) && (known.length === 0 || known.includes(id)))
  }
  void whole.send('Target.detachFromTarget', { sessionId }).catch(() => {})
  return found.length === 1 ? found[0] : undefined
}

/** Seconds that each process of a page has worked. */
export async function readWorkTimes(browser: BrowserProcess): Promise<ReadonlyMap<number, number>> {
  const { processInfo } = await browser.whole.send('SystemInfo.getProcessInfo')
  const pages = (processInfo as ProcessInfo[]).filter(({ type }) => type === 'renderer')
  return new Map(pages.map(({ id, cpuTime }) => [id, cpuTime]))
}

interface Metric {
  readonly name: string
  readonly value: number
}

interface ProcessInfo {
  readonly type: string
  readonly id: number
  readonly cpuTime: number
}
