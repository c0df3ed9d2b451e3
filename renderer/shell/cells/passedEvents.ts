import { nameOfKeyPress } from '../../../contracts/wire/keyNames'
import { isEditable } from '../kit/isEditable'

/** What somebody does in a cell, for the page around it: with the focus in a frame, that hears nothing itself. */
export type PassedEvent =
  | { readonly type: 'keydown'; readonly press: KeyPress }
  | { readonly type: 'pointerdown' | 'contextmenu'; readonly x: number; readonly y: number }
  | { readonly type: 'link'; readonly address: string }

type KeyPress = Pick<
  KeyboardEvent,
  'key' | 'code' | 'repeat' | 'ctrlKey' | 'altKey' | 'shiftKey' | 'metaKey' | 'isComposing'
>

/** What the engine does by itself with the text that has the focus: it scrolls, copies, and goes to the next part. */
const own = /^(?:shift\+)?(?:pageup|pagedown|home|end|space|tab)$|^(?:ctrl|meta)\+(?:shift\+)?[ac]$/

/** In a cell: hands out what nothing in it has used, and keeps the engine from acting on it. */
export function passEvents(pass: (event: PassedEvent) => void): void {
  addEventListener('keydown', (event) => {
    if (event.defaultPrevented || isEditable(event.target) || own.test(nameOfKeyPress(event))) return
    event.preventDefault()
    const { key, code, repeat, ctrlKey, altKey, shiftKey, metaKey, isComposing } = event
    pass({ type: 'keydown', press: { key, code, repeat, ctrlKey, altKey, shiftKey, metaKey, isComposing } })
  })
  const follow = (event: MouseEvent) => {
    const link = event.target instanceof Element ? event.target.closest('a') : null
    if (event.defaultPrevented || !link?.href) return
    event.preventDefault()
    pass({ type: 'link', address: link.href })
  }
  addEventListener('click', follow)
  addEventListener('auxclick', follow)
  addEventListener('pointerdown', ({ clientX: x, clientY: y }) => pass({ type: 'pointerdown', x, y }), true)
  addEventListener('contextmenu', (event) => {
    if (event.defaultPrevented) return
    event.preventDefault()
    pass({ type: 'contextmenu', x: event.clientX, y: event.clientY })
  })
}

/** In the page around a cell: the same happens at the place of its frame. */
export function replayEvent(frame: HTMLIFrameElement, passed: PassedEvent): void {
  const common = { bubbles: true, cancelable: true, composed: true }
  if (passed.type === 'keydown') {
    frame.dispatchEvent(new KeyboardEvent(passed.type, { ...common, ...passed.press }))
    return
  }
  if (passed.type === 'link') {
    // A file can't press its own links.
    if (navigator.userActivation.isActive) pressLink(frame, passed.address)
    return
  }
  const { left, top } = frame.getBoundingClientRect()
  const place = { clientX: left + passed.x, clientY: top + passed.y }
  const Kind = passed.type === 'contextmenu' ? MouseEvent : PointerEvent
  frame.dispatchEvent(new Kind(passed.type, { ...common, ...place }))
}

/** As if it stood in the page, where links that lead out of the application go to the system. */
function pressLink(frame: HTMLIFrameElement, address: string): void {
  const link = document.createElement('a')
  link.href = address
  frame.after(link)
  link.click()
  link.remove()
}
