import { parentPort } from 'node:worker_threads'
import { type BandTask, workOnBands } from './workOnBands'

/** Null when the task is done. */
export type BandReply = string | null

parentPort?.on('message', async (task: BandTask) => {
  const reply: BandReply = await workOnBands(task).then(
    () => null,
    (error) => String(error),
  )
  parentPort?.postMessage(reply)
})
