import { type FocusEvent as ReactFocusEvent, type RefObject, useEffect, useLayoutEffect } from 'react'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import type { OrganizeEntry } from '../../canvascore/organize/organizeEntry'
import { isCommandKey, useKeyLayer } from '../../shell/kit/keyLayers'
import { useStore } from '../../shell/store/createStore'
import { requestRename } from '../actions/renameFile'
import { fileManagerStore } from '../fileManagerStore'
import { findScrollKeyTop } from '../scrolling/scrollKeys'
import { scrollSource } from '../scrolling/scrollSource'
import { updatePreference } from '../viewMemory'
import { LAYOUT_MODES } from '../viewOptions'
import {
  getDirectionalFileManagerButton,
  getFileManagerNavigationDirection,
  type NavigationDirection,
} from './nextItem'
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

/**
 * Arrow keys walk through the files, Home, End and the page keys scroll them, Space opens or chooses one, Escape ends
 * choosing. Ctrl+A chooses all, and digits change the arrangement.
 */
export function useFileKeys(surface: FileSurface): void {
  const isPreviewOpen = useStore(fileManagerStore, (state) => state.previewElementId !== null)
  useEffect(watchFocus, [])
  useKeyLayer(!isPreviewOpen, {
    first(event) {
      const { selectionMode } = fileManagerStore.getState()
      if (event.key === 'Escape' && selectionMode) {
        event.preventDefault()
        toggleSelectionMode()
        return
      }
      const viewport = surface.viewport.current
      if (!viewport || surface.currentEntries.length === 0 || isEditable(event.target)) return
      if (isCommandKey(event, 'a')) {
        event.preventDefault()
        selectAll(surface.currentEntries)
      }
      if (event.altKey || event.ctrlKey || event.metaKey) return
      const arrangement = LAYOUT_MODES[Number(event.key) - 1]
      if (arrangement) updatePreference({ layoutMode: arrangement.value })
      if (event.key === 'F2' && !selectionMode) renameFocusedFile(surface, event)
      const direction = getFileManagerNavigationDirection(event.key, event.code)
      const isForFiles =
        !isInHeading(event.target) && (viewport.contains(event.target as Node) || isPageFocused())
      if (direction && isForFiles) walk(surface, viewport, event, direction)
      else if (isForFiles) scrollByKey(event)
      // A focused button answers Space itself.
      if (event.key === ' ' && !document.activeElement?.closest('button')) {
        chooseOrOpen(surface, viewport, event)
      }
    },
  })
}

/** Focuses the file that waits for it as soon as it is drawn. */
export function usePendingFocus({ viewport, currentEntries }: Omit<FileSurface, 'onOpen'>): void {
  // Under a preview, a file would take the keyboard out of it.
  const pendingFocusId = useStore(fileManagerStore, (state) =>
    state.previewElementId === null ? state.pendingFocusId : null,
  )

  useEffect(() => {
    const { focusedElementId, pendingFocusId } = fileManagerStore.getState()
    if (!focusedElementId || focusedElementId === pendingFocusId) return
    if (!currentEntries.some(({ item }) => item.id === focusedElementId)) clearFileFocus()
  }, [currentEntries])

  // biome-ignore lint/correctness/useExhaustiveDependencies: other entries may bring the file that was missing.
  useLayoutEffect(() => {
    if (!pendingFocusId) return
    let frame = 0
    let attempts = 0
    const focus = () => {
      attempts += 1
      const item = viewport.current && findItem(viewport.current, pendingFocusId)
      if (item) {
        fileManagerStore.setState({ pendingFocusId: null })
        item.focus({ preventScroll: true })
        item.scrollIntoView({ block: 'nearest', inline: 'nearest' })
      } else if (attempts < FOCUS_ATTEMPTS) {
        frame = requestAnimationFrame(focus)
      }
    }
    focus()
    return () => cancelAnimationFrame(frame)
  }, [pendingFocusId, currentEntries, viewport])
}

function renameFocusedFile({ currentEntries }: FileSurface, event: KeyboardEvent): void {
  const focusedId =
    readItemId(event.target) ??
    readItemId(document.activeElement) ??
    fileManagerStore.getState().focusedElementId
  const entry = currentEntries.find(({ item }) => item.id === focusedId)
  if (!entry) return
  event.preventDefault()
  requestRename(entry.item)
}

function walk(
  { currentEntries }: FileSurface,
  viewport: HTMLElement,
  event: KeyboardEvent,
  direction: NavigationDirection,
): void {
  const focusedId = fileManagerStore.getState().focusedElementId ?? readKeyboardFocusedId()
  if (!focusedId) {
    // The first key only shows where the keyboard is.
    const startId = findPointedElementId(viewport) ?? currentEntries[0]?.item.id
    if (!startId) return
    event.preventDefault()
    focusFile(startId)
    return
  }
  const current = findItem(viewport, focusedId)
  if (!current) return
  event.preventDefault()
  const button = getDirectionalFileManagerButton(current, listItems(viewport), direction)
  const nextId = button ? readItemId(button) : findNeighbourId(currentEntries, focusedId, direction)
  if (nextId) focusFile(nextId)
}

/** The browser itself would scroll only what has the focus, and lose its way as files are drawn. */
function scrollByKey(event: KeyboardEvent): void {
  const state = scrollSource.read()
  const top = state && findScrollKeyTop(event.key, state)
  if (top === null || top === undefined) return
  event.preventDefault()
  scrollSource.scrollTo(top)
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

/** Space for the file that the keyboard or the pointer is on. */
function chooseOrOpen(
  { currentEntries, onOpen }: FileSurface,
  viewport: HTMLElement,
  event: KeyboardEvent,
): void {
  const { focusedElementId, selectionMode } = fileManagerStore.getState()
  const elementId = focusedElementId ?? findPointedElementId(viewport) ?? currentEntries[0]?.item.id
  const entry = currentEntries.find(({ item }) => item.id === elementId)
  const button = entry && findItem(viewport, entry.item.id)
  if (!button) return
  event.preventDefault()
  button.focus({ preventScroll: true })
  if (selectionMode) toggleElementSelection(entry.item.id)
  else onOpen(entry.item)
}

/** An item that the Tab key has reached, and not one that was clicked. */
function readKeyboardFocusedId(): string | null {
  const focused = document.activeElement
  return focused?.matches(':focus-visible') ? readItemId(focused) : null
}

/** A button that was clicked keeps the focus, but nobody can see it: the next key is meant for the files. */
let isFocusShown = false

function watchFocus(): () => void {
  const watch = ({ target }: FocusEvent) => {
    isFocusShown = (target as Element).matches(':focus-visible')
  }
  window.addEventListener('focusin', watch)
  return () => window.removeEventListener('focusin', watch)
}

function isPageFocused(): boolean {
  const focused = document.activeElement
  return !isFocusShown || !focused || focused === document.body || focused === document.documentElement
}

function isEditable(target: EventTarget | null): boolean {
  return (
    target instanceof HTMLElement &&
    (target.isContentEditable || ['INPUT', 'TEXTAREA', 'SELECT'].includes(target.tagName))
  )
}
