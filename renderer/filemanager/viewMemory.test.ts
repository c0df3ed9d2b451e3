import { beforeEach, expect, test, vi } from 'vitest'
import { readPreference } from './viewMemory'

const stored = new Map<string, string>()
beforeEach(() => {
  vi.stubGlobal('localStorage', { getItem: (key: string) => stored.get(key) ?? null })
})

const first = {
  key: 'modified',
  direction: 'desc',
  groupKey: 'none',
  layoutMode: 'equal-height',
  layoutSize: 'small',
}

test.each([
  ['', {}],
  ['{"key":"size","direction":"asc"}', { key: 'size', direction: 'asc', groupKey: 'type' }],
  ['{"key":"size","direction":"up"}', {}],
  ['{"key":"name","direction":"desc","groupKey":"folder","layoutMode":"grid"}', { key: 'name' }],
])('the stored choice %s is read with defaults for what it lacks', (text, expected) => {
  stored.set('briskloom.canvas.sort.v1.space.__root__', text)
  expect(readPreference('space')).toEqual({ ...first, ...expected })
})
