import { mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createDesktopLogger } from './createDesktopLogger'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'briskloom-log-'))
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

const readLines = (name = 'briskloom.log') =>
  readFileSync(join(folder, name), 'utf8')
    .trimEnd()
    .split('\n')
    .map((line) => JSON.parse(line))

test('writes what JSON alone cannot', () => {
  const logger = createDesktopLogger(folder)
  const space = { name: 'Shots' }
  const cause = Object.assign(new Error('no space left'), { code: 'ENOSPC' })
  logger.info('app.start')
  logger.warn('sizes', { size: 2n ** 70n, space, again: [space] })
  logger.error('save.failed', { error: new Error('not saved', { cause }) })

  const [start, sizes, failure] = readLines()
  expect(Object.keys(start)).toEqual(['timestamp', 'level', 'message'])
  expect(sizes.context).toEqual({ size: '1180591620717411303424', space, again: ['[Circular]'] })
  expect(failure).toMatchObject({
    level: 'error',
    context: { error: { message: 'not saved', cause: { message: 'no space left', code: 'ENOSPC' } } },
  })
  expect(statSync(join(folder, 'briskloom.log')).mode & 0o777).toBe(0o600)
})

test('a full file becomes the previous one', () => {
  const logger = createDesktopLogger(folder, 200)
  for (let number = 1; number <= 9; number++) logger.info('line', number)
  // A line has about 80 bytes, and the one that crosses the limit still belongs to its file.
  expect(readLines('briskloom.previous.log').map(({ context }) => context)).toEqual([4, 5, 6])
  expect(readLines().map(({ context }) => context)).toEqual([7, 8, 9])
})

test('a call never throws', () => {
  const logger = createDesktopLogger(folder)
  const broken = {
    get value() {
      throw new Error('broken')
    },
  }
  logger.info('broken', broken)
  rmSync(folder, { recursive: true })
  logger.info('no folder')
})
