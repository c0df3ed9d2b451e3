import { type FocusEvent as ReactFocusEvent, type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import type { OrganizeEntry } from '../../canvascore/organize/organizeEntry'
import { previewStore } from '../../preview/previewStore'
import { trashStore } from '../../preview/trash/deleteFiles'
import { isEditable } from '../../shell/kit/isEditable'
import { useKeyLayer } from '../../shell/kit/keyLayers'
import type { ShortcutKeys } from '../../shell/kit/shortcuts'
import { useStore } from '../../shell/store/createStore'
import { requestRename } from '../actions/renameFile'
import { fileManagerStore } from '../fileManagerStore'
import { findScrollKeyTop } from '../scrolling/scrollKeys'
import { scrollSource } from '../scrolling/scrollSource'
import { updatePreference } from '../viewMemory'
import { LAYOUT_MODES } from '../viewOptions'
import { findNearestInView, getDirectionalFileManagerButton, type NavigationDirection } from './nextItem'
import { findItem, findPointedElementId, isInHeading, listItems, readItemId } from './pointerTarget'
import { selectAll, toggleElementSelection, toggleSelectionMode } from './selection'

interface FileSurface {
  /** The element that the files lie in. */
  readonly viewport: RefObject<HTMLElement | null>
  readonly currentEntries: readonly OrganizeEntry[]
  onOpen(element: CanvasImageElement): void
}

/** Frames in which a file that is to have the focus may still be drawn. */
const FOCUS_ATTEMPTS = 8
/** The same after a flight over many files. */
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

/**
 * Arrow keys walk through the files, Home, End and the page keys scroll them, Space opens or chooses one, Escape ends
 * choosing. Ctrl+A chooses all, and digits change the arrangement.
 */
export function useFileKeys(surface: FileSurface): void {
  const isPreviewOpen = useStore(previewStore, (state) => state.elementId !== null)
  useEffect(watchFocus, [])
  useKeyLayer(!isPreviewOpen, {
    first: { escape: () => fileManagerStore.getState().selectionMode && toggleSelectionMode() },
  })
  const walkTo = (direction: NavigationDirection) => (event: KeyboardEvent) =>
    isForFiles(event, surface) && walk(surface, direction)
  const scroll = (event: KeyboardEvent) => isForFiles(event, surface) && scrollByKey(event, surface)
  useKeyLayer(!isPreviewOpen && surface.currentEntries.length > 0, {
    ignores: isEditable,
    first: {
      space: () => chooseOrOpen(surface),
      'mod+a': () => selectAll(surface.currentEntries),
      1: () => arrange(0),
      2: () => arrange(1),
      3: () => arrange(2),
      arrowup: walkTo('up'),
      arrowdown: walkTo('down'),
      arrowleft: walkTo('left'),
      arrowright: walkTo('right'),
      home: scroll,
      end: scroll,
      pageup: scroll,
      pagedown: scroll,
      f2: (event) => renameFocusedFile(surface, event),
    } satisfies ShortcutKeys<'files'>,
  })
}

/** Focuses the file that waits for it as soon as it is drawn. After a file that was thrown away comes its neighbour. */
export function usePendingFocus({ viewport, currentEntries }: Omit<FileSurface, 'onOpen'>): void {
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

function arrange(index: 0 | 1 | 2): void {
  updatePreference({ layoutMode: LAYOUT_MODES[index].value })
}

function renameFocusedFile({ currentEntries }: FileSurface, event: KeyboardEvent): boolean {
  const { focusedElementId, selectionMode } = fileManagerStore.getState()
  const focusedId = readItemId(event.target) ?? readItemId(document.activeElement) ?? focusedElementId
  const entry = currentEntries.find(({ item }) => item.id === focusedId)
  if (!entry || selectionMode) return false
  requestRename(entry.item)
  return true
}

/** Keys that move through the files leave other controls alone. */
function isForFiles({ target }: KeyboardEvent, { viewport }: FileSurface): boolean {
  return !isInHeading(target) && (viewport.current?.contains(target as Node) || isPageFocused())
}

function walk({ viewport, currentEntries }: FileSurface, direction: NavigationDirection): boolean {
  if (!viewport.current) return false
  const focusedId = fileManagerStore.getState().focusedElementId ?? readKeyboardFocusedId()
  if (!focusedId || !currentEntries.some(({ item }) => item.id === focusedId)) {
    // The first key only shows where the keyboard is, also after its file has gone away under a preview.
    const startId = findPointedElementId(viewport.current) ?? currentEntries[0]?.item.id
    if (startId) focusFile(startId)
    return startId !== undefined
  }
  // Not drawn while it is out of view, or on its way back.
  const current = findItem(viewport.current, focusedId)
  const button = current && getDirectionalFileManagerButton(current, listItems(viewport.current), direction)
  const nextId = button ? readItemId(button) : findNeighbourId(currentEntries, focusedId, direction)
  if (nextId) focusFile(nextId)
  return true
}

/** The browser itself would scroll only what has the focus, and lose its way as files are drawn. */
function scrollByKey({ key }: KeyboardEvent, { viewport, currentEntries }: FileSurface): boolean {
  const state = scrollSource.read()
  const top = state && findScrollKeyTop(key, state)
  if (top === null || top === undefined || !viewport.current) return false
  const focusedId = fileManagerStore.getState().focusedElementId ?? readKeyboardFocusedId()
  const place = focusedId && findItem(viewport.current, focusedId)?.getBoundingClientRect()
  scrollSource.scrollTo(top)
  if (!place) return true
  // The next key acts on a file that can be seen.
  const end = key === 'Home' ? currentEntries[0] : key === 'End' ? currentEntries.at(-1) : undefined
  if (end) focusFile(end.item.id)
  else focusInView(viewport.current, place)
  return true
}

let lookingForFile = 0

/** Focuses the file that is nearest to a place of the view. While a key is held, the files pass undrawn. */
function focusInView(viewport: HTMLElement, place: DOMRect, attempts = LANDING_ATTEMPTS): void {
  cancelAnimationFrame(lookingForFile)
  const nearest = findNearestInView(listItems(viewport), viewport.getBoundingClientRect(), place)
  if (nearest) focusFile(readItemId(nearest) ?? '')
  else if (attempts > 0) {
    lookingForFile = requestAnimationFrame(() => focusInView(viewport, place, attempts - 1))
  }
}

/** Where nothing lies in the direction, the order of the files leads on: from the end of a row to the next. */
function findNeighbourId(
  entries: readonly OrganizeEntry[],
  elementId: string,
  direction: NavigationDirection,
): string | undefined {
  const index = entries.findIndex(({ item }) => item.id === elementId)
  const step = direction === 'left' || direction === 'up' ? -1 : 1
  return index < 0 ? undefined : entries[index + step]?.item.id
}

/** Space for the file that the keyboard or the pointer is on. A focused button answers it itself. */
function chooseOrOpen({ viewport, currentEntries, onOpen }: FileSurface): boolean {
  if (!viewport.current || document.activeElement?.closest('button')) return false
  const { focusedElementId, selectionMode } = fileManagerStore.getState()
  const elementId = focusedElementId ?? findPointedElementId(viewport.current) ?? currentEntries[0]?.item.id
  const entry = currentEntries.find(({ item }) => item.id === elementId)
  const button = entry && findItem(viewport.current, entry.item.id)
  if (!button) return false
  button.focus({ preventScroll: true })
  if (selectionMode) toggleElementSelection(entry.item.id)
  else onOpen(entry.item)
  return true
}

/** An item that the Tab key has reached, and not one that was clicked. */
function readKeyboardFocusedId(): string | null {
  const focused = document.activeElement
  return focused?.matches(':focus-visible') ? readItemId(focused) : null
}

/** A button that was clicked keeps the focus, but nobody can see it: the next key is meant for the files. */
let isFocusShown = false

function watchFocus(): () => void {
  // Not the event's target, which may have handed the focus on by now.
  const watch = () => {
    isFocusShown = document.activeElement?.matches(':focus-visible') ?? false
  }
  window.addEventListener('focusin', watch)
  return () => window.removeEventListener('focusin', watch)
}

function isPageFocused(): boolean {
  const focused = document.activeElement
  return !isFocusShown || !focused || focused === document.body || focused === document.documentElement
}
