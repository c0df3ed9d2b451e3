import { type FocusEvent, type KeyboardEvent, type RefObject, useEffect, useRef, useState } from 'react'

/** Of each row that the arrow keys reach; its first button stands for it. */
export const ROW = { 'data-row': '' }

/**
 * Makes one Tab stop of a list with hundreds of buttons, each of which has `tabIndex={-1}`: up and down lead from row
 * to row, right and left to a row's second button and back.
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
  const rows = [...list.querySelectorAll('[data-row]')]
  return step ? rows[rows.indexOf(row) + step]?.querySelector('button') : null
}
