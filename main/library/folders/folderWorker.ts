import { countReadChunks } from '../contents/readChunks'
import { endWithParent } from '../endWithParent'
import { errorMessage } from '../errorMessage'
import {
  type FolderNews,
  type FolderQuestion,
  type FolderReply,
  fileReadings,
  folderQuestions,
} from './folderQuestions'

const DELIVERY_INTERVAL_MS = 500

const answers = { ...folderQuestions, ...fileReadings }

process.on('message', async ({ number, name, parameters }: FolderQuestion) => {
  const answer = answers[name] as (...values: readonly unknown[]) => Promise<unknown>
  const delivery = name in fileReadings ? setInterval(tellDelivery, DELIVERY_INTERVAL_MS) : undefined
  const reply: FolderReply = await answer(...parameters).then(
    (result) => ({ number, result }),
    (error) => ({ number, failure: errorMessage(error), code: error?.code }),
  )
  clearInterval(delivery)
  process.send?.(reply)
})
endWithParent()
tell({ hasStarted: true })

let toldChunks = 0

function tellDelivery(): void {
  const chunks = countReadChunks()
  if (chunks > toldChunks) tell({ hasDelivered: true })
  toldChunks = chunks
}

function tell(news: FolderNews): void {
  process.send?.(news)
}
