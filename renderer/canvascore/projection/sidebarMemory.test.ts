import { expect, test, vi } from 'vitest'
import { desktopCanvasMaxWidth } from './sidebarMemory'

test.each([
  ['an open sidebar that nobody resized', 1000, {}, 704],
  ['a closed sidebar', 1000, { 'sidebarOpen.v1': 'false', 'sidebarWidth.v5': '300' }, 904],
  ['a stored width', 1000, { 'sidebarOpen.v1': 'true', 'sidebarWidth.v5': '300.5' }, 603.5],
  ['a stored width beyond its limits', 1000, { 'sidebarWidth.v5': '9000' }, 544],
  ['a damaged width', 1000, { 'sidebarWidth.v5': 'wide' }, 704],
  ['hardly any room', 320, {}, 180],
])('beside %s, a window of %i pixels leaves the board its width', (_, innerWidth, stored, width) => {
  const texts = new Map(Object.entries(stored))
  vi.stubGlobal('innerWidth', innerWidth)
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => texts.get(key.replace('briskloom.canvas.', '')) ?? null,
  })
  expect(desktopCanvasMaxWidth()).toBe(width)
})
