import { parentPort, workerData } from 'node:worker_threads'
import { readIndexGaps } from './findIndexGaps'

parentPort?.postMessage(readIndexGaps(workerData))
