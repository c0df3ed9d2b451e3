import type { Order, Outcome, Tasks } from './besideWorker'

type Input<Name extends keyof Tasks> = Parameters<Tasks[Name]>[0]
type Answer<Name extends keyof Tasks> = Tasks[Name] extends (input: never) => Promise<infer Result>
  ? Result
  : never

/** Milliseconds after which a file is given up. */
const LONGEST_TASK = 30_000
const MOST_IDLE_WORKERS = 2

const idle: Worker[] = []

/**
 * Does something with a person's file beside the page, in a worker that nobody else uses meanwhile. The worker is ended
 * when it doesn't answer in time, or when the signal comes first.
 */
export async function runBeside<Name extends keyof Tasks>(
  name: Name,
  input: Input<Name>,
  signal: AbortSignal,
): Promise<Answer<Name>> {
  const worker = takeWorker()
  const answer = await ask<Answer<Name>>(worker, { name, input }, [], signal)
  if (idle.length < MOST_IDLE_WORKERS) idle.push(worker)
  else worker.terminate()
  return answer
}

/** The same for something that goes on after the answer. Its worker stays with it until the signal comes. */
export async function stayBeside<Name extends keyof Tasks>(
  name: Name,
  input: Input<Name>,
  transfer: Transferable[],
  signal: AbortSignal,
): Promise<Answer<Name>> {
  const worker = takeWorker()
  signal.addEventListener('abort', () => worker.terminate())
  return ask(worker, { name, input }, transfer, signal)
}

function takeWorker(): Worker {
  return idle.pop() ?? new Worker(new URL('./besideWorker.ts', import.meta.url), { type: 'module' })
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
