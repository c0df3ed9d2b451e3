import type { Worker } from 'node:worker_threads'
import { startWorker } from '../startWorker'
import { Turns } from '../Turns'
import type { ImageDimensions } from './imageDimensions'

/** Draws a file that the image library can't read, or reads badly, as a picture that it can. */
export type DecodingTask =
  | {
      readonly kind: 'raw' | 'heic'
      readonly sourcePath: string
      /** Of the longer side; null keeps the full size. */
      readonly maxSize: number | null
      readonly jpegPath: string
    }
  | {
      readonly kind: 'photoshop'
      readonly sourcePath: string
      readonly expectedSize: ImageDimensions
      readonly maxSize: number
      readonly quality: number
      readonly webpPath: string
    }

/** The thread's answer to each task, in order. */
export interface DecodingReply {
  readonly failure: string | null
}

const MAX_DURATION_MS = 60_000
const IDLE_MS = 5_000

/**
 * Threads that may die: the decoders take outsiders' files, and some of those end them. A thread that has failed
 * is never used again, since its decoder may be damaged.
 */
class DecoderThreads {
  readonly #turns: Turns
  readonly #idle: { readonly worker: Worker; readonly end: NodeJS.Timeout }[] = []

  constructor(count: number) {
    this.#turns = new Turns(count)
  }

  run(task: DecodingTask): Promise<void> {
    return this.#turns.run(() => this.#runInWorker(task))
  }

  async #runInWorker(task: DecodingTask): Promise<void> {
    const worker = this.#takeWorker()
    try {
      await runTask(worker, task)
    } catch (error) {
      void worker.terminate()
      throw error
    }
    this.#keepForNextTask(worker)
  }

  #takeWorker(): Worker {
    for (let idle = this.#idle.pop(); idle; idle = this.#idle.pop()) {
      clearTimeout(idle.end)
      const hasEnded = idle.worker.threadId < 0
      if (!hasEnded) return idle.worker
    }
    // Without a listener, a thread that fails between two tasks would end the application.
    return startWorker('decoderWorker', import.meta.url).on('error', () => {})
  }

  #keepForNextTask(worker: Worker) {
    worker.unref()
    const end = setTimeout(() => {
      this.#idle.splice(
        this.#idle.findIndex((idle) => idle.worker === worker),
        1,
      )
      void worker.terminate()
    }, IDLE_MS)
    this.#idle.push({ worker, end: end.unref() })
  }
}

// A document needs up to a gigabyte, a camera picture a quarter of that.
const documents = new DecoderThreads(1)
const cameraPictures = new DecoderThreads(3)

export function decodeInThread(task: DecodingTask): Promise<void> {
  return (task.kind === 'photoshop' ? documents : cameraPictures).run(task)
}

function runTask(worker: Worker, task: DecodingTask): Promise<void> {
  return new Promise<void>((resolve, reject) => {
    const finish = (error?: Error) => {
      clearTimeout(timer)
      worker.off('message', onMessage).off('error', finish).off('exit', onExit)
      if (error) reject(error)
      else resolve()
    }
    const onMessage = ({ failure }: DecodingReply) =>
      finish(failure === null ? undefined : new Error(failure))
    const onExit = () => finish(new Error('The picture ended its decoder'))
    const timer = setTimeout(() => finish(new Error('The picture took too long to decode')), MAX_DURATION_MS)
    worker.ref()
    worker.on('message', onMessage).on('error', finish).on('exit', onExit).postMessage(task)
  })
}
