/**
 * Virtual machines and remote desktops send a mouse's absolute position. On the X server of a Wayland session, the
 * engine takes such moves for those of a pen: they have another `pointerId` than the mouse's buttons, and miss the
 * element that has captured the mouse. While a button is held, this turns them into moves of the mouse. Call it before
 * anything else listens.
 */
export function joinMouseMoves(): void {
  let mouseId: number | null = null
  let captor: EventTarget | null = null
  const listen = (type: keyof WindowEventMap, hear: (event: PointerEvent) => void) =>
    window.addEventListener(type, hear as EventListener, { capture: true })
  const forget = () => {
    mouseId = null
  }
  listen('pointerdown', ({ pointerType, pointerId }) => {
    mouseId = pointerType === 'mouse' ? pointerId : null
  })
  listen('pointerup', forget)
  listen('pointercancel', forget)
  listen('gotpointercapture', ({ target }) => {
    captor = target
  })
  listen('lostpointercapture', () => {
    captor = null
  })
  listen('pointermove', (event) => {
    if (mouseId === null || event.pointerType !== 'pen') return
    event.stopImmediatePropagation()
    const target = captor ?? event.target
    Object.defineProperties(event, { pointerId: { value: mouseId }, pointerType: { value: 'mouse' } })
    target?.dispatchEvent(new PointerEvent(event.type, event))
  })
}
