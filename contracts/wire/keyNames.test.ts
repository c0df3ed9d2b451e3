import { expect, test } from 'vitest'
import { nameOfAccelerator, nameOfKeyPress } from './keyNames'

const none = { ctrlKey: false, altKey: false, shiftKey: false, metaKey: false }

test.each([
  ['CmdOrCtrl+Shift+R', false, { ...none, ctrlKey: true, shiftKey: true, key: 'R', code: 'KeyR' }],
  ['CmdOrCtrl+,', true, { ...none, metaKey: true, key: ',', code: 'Comma' }],
  ['CmdOrCtrl+Plus', false, { ...none, ctrlKey: true, key: '+', code: 'Equal' }],
  // A Russian keyboard writes another letter with the same key.
  ['CmdOrCtrl+R', false, { ...none, ctrlKey: true, key: 'к', code: 'KeyR' }],
  ['F11', false, { ...none, key: 'F11', code: 'F11' }],
])('the menu key %s is known when it is pressed', (accelerator, isMac, press) => {
  expect(nameOfKeyPress(press)).toBe(nameOfAccelerator(accelerator, isMac))
})
