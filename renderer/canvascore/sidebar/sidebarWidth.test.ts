import { expect, test, vi } from 'vitest'
import { readCanvasSidebarWidth } from './sidebarWidth'

test.each([
  ['an open sidebar that nobody resized', {}, 200],
  ['a closed sidebar', { 'sidebarOpen.v1': 'false', 'sidebarWidth.v5': '300' }, 0],
  ['a stored width', { 'sidebarOpen.v1': 'true', 'sidebarWidth.v5': '300.5' }, 300.5],
  ['a stored width beyond its limits', { 'sidebarWidth.v5': '9000' }, 360],
  ['a damaged width', { 'sidebarWidth.v5': 'wide' }, 200],
])('%s takes its width from the board', (_, stored, width) => {
  const texts = new Map(Object.entries(stored))
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => texts.get(key.replace('briskloom.canvas.', '')) ?? null,
  })
  expect(readCanvasSidebarWidth()).toBe(width)
})
