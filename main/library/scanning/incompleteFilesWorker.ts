import { parentPort, workerData } from 'node:worker_threads'
import { listIncompleteFiles } from './findIncompleteFiles'

parentPort?.postMessage(listIncompleteFiles(workerData))
