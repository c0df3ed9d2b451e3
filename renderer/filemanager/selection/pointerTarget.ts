import { FILE_ITEM_ATTRIBUTE } from '../../preview/PreviewOpenOrigin'
import type { Point } from '../fileManagerStore'

/** Where the pointer was last over the files, and on which of them. Nothing is drawn from it. */
let last: { readonly place: Point; readonly elementId: string | null } | null = null

export function rememberPointer({ clientX: x, clientY: y, pointerType, target }: PointerEvent): void {
  // A finger that has left the screen points at nothing.
  last = pointerType === 'touch' ? null : { place: { x, y }, elementId: readItemId(target) }
}

export function forgetPointer(): void {
  last = null
}

/** The file under the pointer. It looks again, since files may have scrolled beneath a pointer that stood still. */
export function findPointedElementId(viewport: HTMLElement): string | null {
  if (!last) return null
  const target = document.elementFromPoint(last.place.x, last.place.y)
  return (viewport.contains(target) ? readItemId(target) : null) ?? last.elementId
}

/** The file on whose item something happened. */
export function readItemId(target: EventTarget | null): string | null {
  const item = target instanceof Element ? target.closest(`[${FILE_ITEM_ATTRIBUTE}]`) : null
  return item?.getAttribute(FILE_ITEM_ATTRIBUTE) ?? null
}

/** The heading of a group lies among the files, but its button keeps its own keys and presses. */
export function isInHeading(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest('h2') !== null
}

/** The buttons of all files that are drawn at the moment, in the order of the page. */
export function listItems(viewport: HTMLElement): HTMLElement[] {
  return [...viewport.querySelectorAll<HTMLElement>(`[${FILE_ITEM_ATTRIBUTE}]`)]
}

export function findItem(viewport: HTMLElement, elementId: string): HTMLElement | null {
  return viewport.querySelector<HTMLElement>(`[${FILE_ITEM_ATTRIBUTE}="${CSS.escape(elementId)}"]`)
}
