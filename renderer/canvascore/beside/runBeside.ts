import type { Order, Outcome, Tasks } from './besideWorker'

type Input<Name extends keyof Tasks> = Parameters<Tasks[Name]>[0]
type Answer<Name extends keyof Tasks> = Tasks[Name] extends (input: never) => Promise<infer Result>
  ? Result
  : never

/** Milliseconds after which a file is given up. */
const LONGEST_TASK = 30_000

/**
 * Does something with a person's file beside the page, and goes on after the answer. Its worker stays with it until the
 * signal comes, and is ended when it doesn't answer in time.
 */
export async function stayBeside<Name extends keyof Tasks>(
  name: Name,
  input: Input<Name>,
  transfer: Transferable[],
  signal: AbortSignal,
): Promise<Answer<Name>> {
  const worker = new Worker(new URL('./besideWorker.ts', import.meta.url), { type: 'module' })
  signal.addEventListener('abort', () => worker.terminate())
  return ask(worker, { name, input }, transfer, signal)
}

async function ask<Result>(
  worker: Worker,
  order: Order,
  transfer: Transferable[],
  signal: AbortSignal,
): Promise<Result> {
  let giveUp = () => {}
  let limit: ReturnType<typeof setTimeout> | undefined
  try {
    return await new Promise((resolve, reject) => {
      giveUp = () => reject(signal.reason)
      if (signal.aborted) giveUp()
      signal.addEventListener('abort', giveUp)
      limit = setTimeout(reject, LONGEST_TASK, new Error('The file takes too long.'))
      worker.onmessage = ({ data }: MessageEvent<Outcome>) =>
        'failure' in data ? reject(new Error(data.failure)) : resolve(data.answer as Result)
      worker.onerror = reject
      worker.postMessage(order, transfer)
    })
  } catch (error) {
    // After a failure, parts of the task may still go on in it.
    worker.terminate()
    throw error
  } finally {
    clearTimeout(limit)
    signal.removeEventListener('abort', giveUp)
  }
}
