import { isTextField } from './isTextField'

/** Nobody takes in what has opened, or where the keyboard has gone, in less time. */
export const SIGHT_MILLISECONDS = 400

const WORKING_KEYS = ['Enter', ' ', 'Escape']
const MOVING_KEYS = /^(Tab|Arrow|Home|End|Page)/

/** Since when that can be seen which the keys work now; until it is painted, that moment is still to come. */
let shownAt = Number.NEGATIVE_INFINITY
let painting = 0
/** When the key that is down was struck: while it is held, it means what stood there then. */
let struckAt = 0
/** The control that was worked last. Whoever works it again means it, though the focus was away for a moment. */
let workedControl: Element | null = null
/** The last press or key led the focus itself, so people know where it is. */
let isLed = false

/** A key was the last that people have touched here, and no pointer. */
let isByKey = false

export function isWorkedByKey(): boolean {
  return isByKey
}

/** Something else stands where the keys go. */
export function noteShown(): void {
  shownAt = Number.POSITIVE_INFINITY
  cancelAnimationFrame(painting)
  painting = requestAnimationFrame(() => {
    shownAt = performance.now()
  })
}

/**
 * Answers whether a key was struck for what stood there before: the second of two quick strikes would answer a question
 * that nobody has read, or take back what the first has done. Keys that write or move are always meant.
 */
export function isLateStrike(event: KeyboardEvent): boolean {
  const { key, repeat, timeStamp, target } = event
  isByKey = true
  if (!WORKING_KEYS.includes(key)) {
    isLed = MOVING_KEYS.test(key)
    // Who moves on from there has seen it.
    if (isLed && !repeat) noteSeen()
    return false
  }
  isLed = false
  if (!repeat) struckAt = timeStamp
  const control = target instanceof Element ? target.closest('button, input') : null
  // It is written, or belongs to the view that has the focus.
  if (key === ' ' && (isTextField(target) || (!control && target !== document.body))) return false
  if (key === 'Enter' && target instanceof HTMLTextAreaElement) return false
  if (struckAt < shownAt + SIGHT_MILLISECONDS && (!control || control !== workedControl)) return true
  workedControl = control
  return false
}

/** Follows where the focus goes, and whether people have led it there. */
export function followFocus(signal: AbortSignal): void {
  const listening = { capture: true, signal }
  const lead = () => {
    isByKey = false
    isLed = true
    noteSeen()
  }
  window.addEventListener('pointerdown', lead, listening)
  window.addEventListener('input', noteSeen, listening)
  window.addEventListener(
    'focusin',
    ({ target }) => isLed || target === workedControl || noteShown(),
    listening,
  )
  // Another window may have the answer to what was worked here.
  window.addEventListener('blur', ({ target }) => target === window && forgetControl(), listening)
}

function noteSeen(): void {
  cancelAnimationFrame(painting)
  shownAt = Number.NEGATIVE_INFINITY
}

function forgetControl(): void {
  workedControl = null
  isLed = false
}
