import type { MessageKey } from '../../../contracts/language/english'
import { type AppMessage, appStore } from '../appStore'

let lastId = 0

/** Shows a text at the top of the window. The same text again replaces the earlier one. */
export function showMessage(text: string, tone: AppMessage['tone'] = 'info'): void {
  appStore.setState(({ messages }) => ({
    messages: [...messages.filter((message) => message.text !== text), { id: ++lastId, text, tone }],
  }))
}

export function showError(text: MessageKey): void {
  showMessage(text, 'error')
}

export function closeMessage(id: number): void {
  appStore.setState(({ messages }) => ({ messages: messages.filter((message) => message.id !== id) }))
}

/** What an earlier action had to say is no longer of interest once the next one begins. */
export function clearMessages(): void {
  if (appStore.getState().messages.length > 0) appStore.setState({ messages: [] })
}
