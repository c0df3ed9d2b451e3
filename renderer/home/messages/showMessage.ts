import type { MessageKey } from '../../../contracts/language/english'
import { type AppMessage, addMessage } from '../../shell/kit/MessageToasts'
import { appStore } from '../appStore'

/** Shows a text at the top of the window. */
export function showMessage(text: string, tone: AppMessage['tone'] = 'info'): void {
  appStore.setState(({ messages }) => ({ messages: addMessage(messages, { text, tone }) }))
}

export function showError(text: MessageKey): void {
  showMessage(text, 'error')
}

export function closeMessage(message: AppMessage): void {
  appStore.setState(({ messages }) => ({ messages: messages.filter((shown) => shown !== message) }))
}

/** What went wrong is tried again. */
export function closeError(text: MessageKey): void {
  appStore
    .getState()
    .messages.filter((message) => message.text === text)
    .forEach(closeMessage)
}
