import { beforeEach, expect, test, vi } from 'vitest'
import {
  DEFAULT_USER_PREFERENCES,
  USER_PREFERENCES_STORAGE_KEY as key,
  readUserPreferences,
  subscribeUserPreferences,
  writeUserPreferences,
} from './userPreferences'

/** One window with its storage; another window writes straight into `stored`. */
const stored = new Map<string, string>()
beforeEach(() => {
  stored.clear()
  vi.stubGlobal('window', new EventTarget())
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => void stored.set(key, text),
  })
})

test.each([
  ['[]', {}],
  ['null', {}],
  ['{"theme":"light"', {}],
  ['{"theme":"blue","language":"en"}', { language: 'en' }],
  ['{"imageEditorQuality":30}', { imageEditorQuality: 60 }],
  ['{"imageEditorQuality":150}', { imageEditorQuality: 100 }],
  ['{"imageEditorQuality":75.5}', { imageEditorQuality: 75.5 }],
  ['{"imageEditorQuality":"80","skipDeleteConfirm":"true"}', {}],
])('reads %s, with defaults for what is damaged', (text, expected) => {
  stored.set(key, text)
  expect(readUserPreferences()).toEqual({ ...DEFAULT_USER_PREFERENCES, ...expected })
  expect(stored.get(key)).toBe(text)
})

test('lays a change over what another window has stored meanwhile, and tells of it', () => {
  const heard: unknown[] = []
  const stop = subscribeUserPreferences((preferences) => heard.push(preferences))
  stored.set(key, '{"language":"en"}')
  const written = writeUserPreferences({ theme: 'light' })

  expect(written).toEqual({ ...DEFAULT_USER_PREFERENCES, theme: 'light', language: 'en' })
  expect(Object.keys(JSON.parse(stored.get(key) ?? ''))).toEqual(Object.keys(DEFAULT_USER_PREFERENCES))
  expect(heard).toEqual([written])

  // Another window cleared the storage, then changed something else.
  stored.clear()
  window.dispatchEvent(Object.assign(new Event('storage'), { key: null }))
  window.dispatchEvent(Object.assign(new Event('storage'), { key: 'other' }))
  expect(heard).toEqual([written, DEFAULT_USER_PREFERENCES])
  stop()
})
