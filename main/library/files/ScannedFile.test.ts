import { expect, test } from 'vitest'
import { compareFiles } from './ScannedFile'

const file = { size: 1, modifiedAt: '2026-01-01T00:00:00.000Z', diskNumber: '7', bornAt: 0.5 }
const unborn = { ...file, bornAt: null }

test.each([
  ['an edited file', file, { ...file, size: 2 }, 'same'],
  ['another one of its number, size and time', file, { ...file, bornAt: 1.5 }, 'other'],
  ['two made at the same moment, or numbered anew', file, { ...file, diskNumber: '8' }, 'unsure'],
  ['where no births are kept, an untouched file', unborn, unborn, 'same'],
  ['there, one that has changed or was replaced', unborn, { ...unborn, size: 2 }, 'unsure'],
  ['there, one that was numbered anew', unborn, { ...unborn, diskNumber: '8' }, 'unsure'],
])('%s', (_, one, other, answer) => {
  expect([compareFiles(one, other), compareFiles(other, one)]).toEqual([answer, answer])
})
