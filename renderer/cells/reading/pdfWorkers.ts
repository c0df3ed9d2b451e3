import { startCellWorker } from '../startCellWorker'
import workerAddress from './pdfWorker?worker&url'

let ahead: Worker | undefined

/** The next document finds it ready. */
export function startPdfWorkerAhead(): void {
  ahead ??= startCellWorker(workerAddress)
}

export function takePdfWorker(): Worker {
  const worker = ahead ?? startCellWorker(workerAddress)
  ahead = undefined
  return worker
}
