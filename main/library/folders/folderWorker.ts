import { endWithParent } from '../endWithParent'
import { errorMessage } from '../errorMessage'
import {
  type FolderNews,
  type FolderQuestion,
  type FolderReply,
  fileReadings,
  folderQuestions,
} from './folderQuestions'

const answers = { ...folderQuestions, ...fileReadings }

process.on('message', async ({ number, name, parameters }: FolderQuestion) => {
  const answer = answers[name] as (...values: readonly unknown[]) => Promise<unknown>
  const reply: FolderReply = await answer(...parameters).then(
    (result) => ({ number, result }),
    (error) => ({ number, failure: errorMessage(error), code: error?.code }),
  )
  process.send?.(reply)
})
endWithParent()
process.send?.({ hasStarted: true } satisfies FolderNews)
