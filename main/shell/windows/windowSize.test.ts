import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { loadWindowSize, saveWindowSize } from './windowSize'

const folder = mkdtempSync(join(tmpdir(), 'briskloom-size-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

test.each([
  ['{"width":50,"height":20000}', 900, 10_000],
  ['{"width":1234.6,"height":"800"}', 1235, 900],
  ['{"width":1000', 1400, 900],
  ['null', 1400, 900],
])('a stored size of %s opens the window at %d by %d', (text, width, height) => {
  writeFileSync(join(folder, 'window-state.json'), text)
  expect(loadWindowSize(folder)).toEqual({ width, height })
  saveWindowSize(folder, { width, height })
  expect(loadWindowSize(folder)).toEqual({ width, height })
  expect(readdirSync(folder)).toEqual(['window-state.json'])
})
