import { type FocusEvent as ReactFocusEvent, type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import type { OrganizeEntry } from '../../canvascore/organize/organizeEntry'
import { previewStore } from '../../preview/previewStore'
import { trashStore } from '../../preview/trash/deleteFiles'
import { useStore } from '../../shell/store/createStore'
import { fileManagerStore } from '../fileManagerStore'
import { findNearestInView } from './nextItem'
import { findItem, listItems, readItemId } from './pointerTarget'

/** Frames in which a file that is to have the focus may still be drawn. */
const FOCUS_ATTEMPTS = 8
/** Frames in which it may still be drawn after a flight over many files. */
const LANDING_ATTEMPTS = 30

/** Gives a file the keyboard, and scrolls it into view once it is drawn. */
export function focusFile(elementId: string): void {
  fileManagerStore.setState({ focusedElementId: elementId, pendingFocusId: elementId })
}

export function clearFileFocus(): void {
  fileManagerStore.setState({ focusedElementId: null, pendingFocusId: null })
}

/** For the element that the files lie in: the Tab key that reaches it goes on to the first file in view. */
export function enterFiles({ target, currentTarget }: ReactFocusEvent<HTMLElement>): void {
  if (target !== currentTarget || !currentTarget.matches(':focus-visible')) return
  const { top } = currentTarget.getBoundingClientRect()
  const inView = listItems(currentTarget).find((item) => item.getBoundingClientRect().top >= top)
  const elementId = readItemId(inView ?? null)
  if (elementId) focusFile(elementId)
}

/** Whoever opens a space by key goes on by key, from its first file. */
export function useFirstFocus(currentEntries: readonly OrganizeEntry[], isOpenedByKey: boolean): void {
  const isDue = useRef(isOpenedByKey)
  const [first] = currentEntries
  useEffect(() => {
    if (!isDue.current || !first) return
    isDue.current = false
    if (document.activeElement === document.body) focusFile(first.item.id)
  }, [first])
}

/** Focuses the file that waits for it as soon as it is drawn. After a file that was thrown away comes its neighbour. */
export function usePendingFocus(
  viewport: RefObject<HTMLElement | null>,
  currentEntries: readonly OrganizeEntry[],
): void {
  // Under a preview, a file would take the keyboard out of it.
  const isPreviewOpen = useStore(previewStore, (state) => state.elementId !== null)
  const pendingFocusId = useStore(fileManagerStore, (state) => (isPreviewOpen ? null : state.pendingFocusId))

  const lastEntries = useRef(currentEntries)
  useEffect(() => {
    const before = lastEntries.current
    lastEntries.current = currentEntries
    const { focusedElementId, pendingFocusId } = fileManagerStore.getState()
    if (!focusedElementId || focusedElementId === pendingFocusId) return
    if (currentEntries.some(({ item }) => item.id === focusedElementId)) return
    const { deletedIds } = trashStore.getState()
    const place = before.findIndex(({ item }) => item.id === focusedElementId)
    const left = before.slice(0, place).filter(({ item }) => !deletedIds.has(item.id))
    const neighbour = currentEntries[left.length] ?? currentEntries.at(-1)
    if (neighbour && deletedIds.has(focusedElementId)) focusFile(neighbour.item.id)
    else clearFileFocus()
  }, [currentEntries])

  // biome-ignore lint/correctness/useExhaustiveDependencies: other entries may bring the file that was missing.
  useLayoutEffect(() => {
    if (!pendingFocusId) return
    let frame = 0
    let attempts = 0
    const focus = () => {
      attempts += 1
      const item = viewport.current && findItem(viewport.current, pendingFocusId)
      item?.focus({ preventScroll: true })
      // Behind a preview that has just closed, it can't take the focus yet.
      if (item && item === document.activeElement) {
        fileManagerStore.setState({ pendingFocusId: null })
        item.scrollIntoView({ block: 'nearest', inline: 'nearest' })
      } else if (attempts < FOCUS_ATTEMPTS) {
        frame = requestAnimationFrame(focus)
      }
    }
    focus()
    return () => cancelAnimationFrame(frame)
  }, [pendingFocusId, currentEntries, viewport])
}

let lookingForFile = 0

/** Focuses the file that is nearest to a place of the view. While a key is held, the files pass undrawn. */
export function focusInView(viewport: HTMLElement, place: DOMRect, attempts = LANDING_ATTEMPTS): void {
  cancelAnimationFrame(lookingForFile)
  const nearest = findNearestInView(listItems(viewport), viewport.getBoundingClientRect(), place)
  if (nearest) focusFile(readItemId(nearest) ?? '')
  else if (attempts > 0) {
    lookingForFile = requestAnimationFrame(() => focusInView(viewport, place, attempts - 1))
  }
}

/** The file that has the keyboard, or that the Tab key has reached, and not one that was clicked. */
export function readFocusedId(): string | null {
  const focused = document.activeElement
  return (
    fileManagerStore.getState().focusedElementId ??
    (focused?.matches(':focus-visible') ? readItemId(focused) : null)
  )
}

/** A button that was clicked keeps the focus, but nobody can see it: the next key is meant for the files. */
let isFocusShown = false

export function watchFocus(): () => void {
  // Not the event's target, which may have handed the focus on by now.
  const watch = () => {
    isFocusShown = document.activeElement?.matches(':focus-visible') ?? false
  }
  window.addEventListener('focusin', watch)
  return () => window.removeEventListener('focusin', watch)
}

export function isPageFocused(): boolean {
  const focused = document.activeElement
  return !isFocusShown || !focused || focused === document.body || focused === document.documentElement
}
