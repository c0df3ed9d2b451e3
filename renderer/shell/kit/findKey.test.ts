import { expect, test } from 'vitest'
import { findKey } from './findKey'

const rows = {
  'mod+z': 'undo',
  'mod+shift+z': 'redo',
  'mod+,': 'settings',
  '+': 'larger',
  'shift+1': 'all',
  1: 'first',
}

test.each([
  ['Ctrl+Z', { ctrlKey: true, key: 'z', code: 'KeyZ' }, 'undo'],
  ['Command+Shift+Z', { metaKey: true, shiftKey: true, key: 'Z', code: 'KeyZ' }, 'redo'],
  ['Ctrl+Z in Russian', { ctrlKey: true, key: 'я', code: 'KeyZ' }, 'undo'],
  ['Ctrl+Z in French', { ctrlKey: true, key: 'z', code: 'KeyW' }, 'undo'],
  ['Ctrl+, in Russian', { ctrlKey: true, key: 'б', code: 'Comma' }, 'settings'],
  ['+, which needs Shift', { shiftKey: true, key: '+', code: 'Equal' }, 'larger'],
  ['Shift+1', { shiftKey: true, key: '!', code: 'Digit1' }, 'all'],
  ['1 in French, without Shift', { key: '&', code: 'Digit1' }, 'first'],
  ['Shift+Z', { shiftKey: true, key: 'Z', code: 'KeyZ' }, undefined],
  ['Ctrl+Alt+Z', { ctrlKey: true, altKey: true, key: 'z', code: 'KeyZ' }, undefined],
])('%s is read on its keyboard', (_, press, found) => {
  const none = { ctrlKey: false, altKey: false, shiftKey: false, metaKey: false }
  expect(findKey(rows, { ...none, ...press })).toBe(found)
})
