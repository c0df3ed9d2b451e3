/**
 * Hears an event after all other listeners of the page, also those that are added to the window later: only then
 * is it certain whether a view has used it.
 */
export function listenLast<Name extends keyof WindowEventMap>(
  name: Name,
  listener: (event: WindowEventMap[Name]) => void,
): void {
  const moveToEnd = () => {
    window.removeEventListener(name, listener)
    window.addEventListener(name, listener)
  }
  window.addEventListener(name, moveToEnd, { capture: true })
}
