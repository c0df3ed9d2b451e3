/**
 * The second click of a double click is meant for what the first one was on. Whatever has appeared under the pointer
 * since, such as the arrows of a preview that a card has opened, doesn't hear it.
 */
export function refuseStrayClicks(): void {
  let clicked: EventTarget | null = null
  const check = (event: MouseEvent) => {
    const control = findControl(event.target)
    if (event.detail === 1) clicked = control
    if (event.detail < 2 || control === clicked) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  window.addEventListener('click', check, { capture: true })
}

/** What a click works: a button hears those on its icon, which may have changed meanwhile. */
function findControl(target: EventTarget | null): EventTarget | null {
  if (!(target instanceof Element)) return target
  return target.closest('label')?.control ?? target.closest('button, a') ?? target
}
