import { type FocusEvent, type KeyboardEvent, type RefObject, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'

/** Marks each row that the arrow keys reach; its first button stands for it. */
export const ROW = { 'data-row': '' }

/** Share of the view that a page key moves by: some of what was seen stays in sight. */
const PAGE_SHARE = 0.85

/**
 * Makes one Tab stop of a list with hundreds of buttons, each of which has `tabIndex={-1}`: up and down lead from row
 * to row, right and left to a row's second button and back, and the other keys far away.
 */
export function useRowWalk(list: RefObject<HTMLElement | null>) {
  const last = useRef<HTMLElement>(null)
  // While a row has the focus, the list itself would only be in the way back.
  const [isInside, setInside] = useState(false)
  useEffect(() => {
    // The list itself isn't told when a row with the focus leaves the page.
    const follow = () => {
      const focused = document.activeElement
      setInside(focused !== list.current && list.current?.contains(focused) === true)
    }
    window.addEventListener('focusin', follow)
    return () => window.removeEventListener('focusin', follow)
  }, [list])

  return {
    tabIndex: isInside ? -1 : 0,
    onFocus({ target, currentTarget }: FocusEvent<HTMLElement>) {
      if (target !== currentTarget) last.current = target
      else if (target.matches(':focus-visible')) enterRows(currentTarget, last.current)
    },
    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      if (event.defaultPrevented || event.ctrlKey || event.metaKey || event.altKey) return
      const next = findNextButton(event.currentTarget, event.target, event.key)
      if (!next) return
      event.preventDefault()
      next.focus()
    },
  }
}

function enterRows(list: HTMLElement, last: HTMLElement | null): void {
  // The open space comes before its files.
  const current = [...list.querySelectorAll<HTMLElement>('[aria-current]')].at(-1)
  const button = last?.isConnected ? last : (current ?? list.querySelector('button'))
  button?.focus()
}

function findNextButton(list: HTMLElement, target: EventTarget, key: string): HTMLElement | null | undefined {
  const row = target instanceof Element ? target.closest('[data-row]') : null
  if (!row) return null
  const buttons = row.querySelectorAll('button')
  if (key === 'ArrowRight') return buttons[1]
  if (key === 'ArrowLeft') return buttons[0]
  const steps: Partial<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1 }
  const step = steps[key]
  if (!step) return findFarRow(list, row, key)?.querySelector('button')
  const rows = listRows(list)
  return rows[rows.indexOf(row) + step]?.querySelector('button')
}

/** Only rows near the visible part exist, so the list scrolls first. */
function findFarRow(list: HTMLElement, row: Element, key: string): Element | undefined {
  const page = list.clientHeight * PAGE_SHARE
  const { scrollTop, scrollHeight } = list
  const ways: Partial<Record<string, number>> = {
    Home: -scrollHeight,
    End: scrollHeight,
    PageUp: -page,
    PageDown: page,
  }
  const way = ways[key]
  if (!way) return undefined
  const target = row.getBoundingClientRect().top + scrollTop + way
  list.scrollTop += way
  // The browser tells of it only with the next frame.
  flushSync(() => list.dispatchEvent(new Event('scroll')))
  const readDistance = (row: Element) => Math.abs(row.getBoundingClientRect().top + list.scrollTop - target)
  // The open space stays at the top while its files scroll.
  const hasStayed = list.scrollTop !== scrollTop && getComputedStyle(row).position === 'sticky'
  return listRows(list)
    .filter((other) => other !== row || !hasStayed)
    .reduce((nearest, other) => (readDistance(other) < readDistance(nearest) ? other : nearest))
}

function listRows(list: HTMLElement): Element[] {
  return [...list.querySelectorAll('[data-row]')]
}
