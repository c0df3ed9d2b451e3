import type { Page } from 'playwright-core'

/** Drags with a mouse whose moves the engine takes for those of a pen, as in a virtual machine under Wayland. */
export async function dragUnderWayland(page: Page, x: number, y: number, wayX: number): Promise<void> {
  const session = await page.context().newCDPSession(page)
  for (const [type, pointerType, way] of [
    ['mousePressed', 'mouse', 0],
    ['mouseMoved', 'pen', wayX],
    ['mouseReleased', 'mouse', wayX],
  ] as const) {
    const buttons = { button: 'left', buttons: 1, clickCount: 1 } as const
    await session.send('Input.dispatchMouseEvent', { type, pointerType, x: x + way, y, ...buttons })
  }
  await session.detach()
}
