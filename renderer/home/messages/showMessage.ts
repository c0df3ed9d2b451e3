import type { MessageKey } from '../../../contracts/language/english'
import { type AppMessage, appStore } from '../appStore'

/** Good news takes the place of earlier good news. Errors wait below each other until they are closed. */
export function getMessagePlace({ text, tone }: Pick<AppMessage, 'text' | 'tone'>): string {
  return tone === 'info' ? tone : text
}

/** Shows a text at the top of the window. */
export function showMessage(text: string, tone: AppMessage['tone'] = 'info'): void {
  const message = { text, tone }
  appStore.setState(({ messages }) => {
    const index = messages.findIndex((shown) => getMessagePlace(shown) === getMessagePlace(message))
    return { messages: index < 0 ? [...messages, message] : messages.with(index, message) }
  })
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
