import {
  channels,
  type ReplyValue,
  type RequestKey,
  type RequestRow,
  type RequestValue,
} from '../../contracts/channels'
import { checkValue } from '../../contracts/checkValue'
import type { DesktopPage, DesktopShell } from '../desktop/DesktopShell'

type Answers = {
  readonly [Key in RequestKey]: (
    request: RequestValue<Key>,
    sender: DesktopPage,
  ) => ReplyValue<Key> | Promise<ReplyValue<Key>>
}

export type AnswerChannel = <Key extends RequestKey>(key: Key, answer: Answers[Key]) => void

/**
 * Registers handlers by their rows of the channel table: a wrong request is refused before its handler runs, and
 * a wrong reply never leaves. Once `isStopped` is true, requests stay unanswered: their pages are about to close,
 * and what the handlers would work on is closed already.
 */
export function createAnswerChannel(shell: DesktopShell, isStopped: () => boolean): AnswerChannel {
  return (key, answer) => {
    const row: RequestRow = channels[key]
    const { reply: replySchema, replyIsChecked, request: requestSchema } = row
    shell.handle(row.name, async (sender, value) => {
      if (isStopped()) return never
      try {
        const request = requestSchema && checkValue(requestSchema, value)
        const reply = await answer(request as RequestValue<typeof key>, sender)
        return replySchema && !replyIsChecked ? checkValue(replySchema, reply) : reply
      } catch (error) {
        if (isStopped()) return never
        throw error
      }
    })
  }
}

const never = new Promise<never>(() => {})
