import { type MessagePort, parentPort, workerData } from 'node:worker_threads'
import type { FileIndexEntry } from '../files/ProjectFileRepository'
import type { KnownFiles, KnownFilesMessage, ScanThreadData } from './scanMessages'
import { scanProject } from './scanProject'

const { messages, ...folders } = workerData as ScanThreadData

await scanProject({ ...folders, knownFiles: receiveKnownFiles(messages) }, (message) => {
  messages.postMessage(message)
  // The main thread takes the messages from their port at its own pace; this only tells it to look.
  parentPort?.postMessage(null)
})
messages.close()

function receiveKnownFiles(port: MessagePort): Promise<KnownFiles> {
  const knownFiles = new Map<string, FileIndexEntry>()
  return new Promise((resolve) => {
    port.on('message', (files: KnownFilesMessage) => {
      for (const file of files ?? []) knownFiles.set(file.relativePath, file)
      if (!files) resolve(knownFiles)
    })
  })
}
