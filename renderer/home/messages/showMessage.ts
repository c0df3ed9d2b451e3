import type { MessageKey } from '../../../contracts/language/english'
import { type AppMessage, addMessage, type ShowMessage } from '../../shell/kit/MessageToasts'
import { appStore } from '../appStore'

/** Shows a text at the top of the window. */
export const showMessage: ShowMessage = (text, tone = 'info', attempt) =>
  appStore.setState(({ messages }) => ({ messages: addMessage(messages, { text, tone, attempt }) }))

export function showError(text: MessageKey): void {
  showMessage(text, 'error')
}

export function closeMessage(message: AppMessage): void {
  appStore.setState(({ messages }) => ({ messages: messages.filter((shown) => shown !== message) }))
}

/** What went wrong is tried again. */
export function closeError(text: string): void {
  appStore
    .getState()
    .messages.filter((message) => message.text === text)
    .forEach(closeMessage)
}

/** The error of one thing that can be tried again: whoever does so closes it, and leaves those of other things. */
export function createErrorNotice(): { show(text: string): void; close(): void } {
  let text = ''
  return {
    show(next) {
      text = next
      showMessage(text, 'error')
    },
    close: () => closeError(text),
  }
}
