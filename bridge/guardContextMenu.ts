import { listenLast } from './listenLast'

/** The browser's own menu speaks of pages, sources and printing. In a text it helps to cut, copy and paste. */
export function guardContextMenu(): void {
  listenLast('contextmenu', (event) => {
    const isInText =
      event.target instanceof Element && event.target.closest('input, textarea, [contenteditable]')
    if (!isInText) event.preventDefault()
  })
}
