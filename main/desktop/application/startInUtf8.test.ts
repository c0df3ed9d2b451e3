import { afterEach, expect, test, vi } from 'vitest'
import { runProgram } from '../system/runProgram'
import { startInUtf8 } from './startInUtf8'

afterEach(() => vi.unstubAllEnvs())

test.runIf(process.platform === 'linux').each([
  { session: {}, language: undefined },
  { session: { LANG: 'C' }, language: 'C' },
  { session: { LANG: 'C.UTF-8', LC_ALL: 'C' }, language: 'C' },
  { session: { LANG: 'xx_XX.UTF-8' }, language: 'xx_XX.UTF-8' },
  { session: { LANG: 'xx_XX.UTF-8', LANGUAGE: 'de:fr', LC_CTYPE: 'C.UTF-8' }, language: 'de:fr' },
  { session: { LANG: 'C.UTF-8' }, language: undefined },
])('programs that are started know all letters, whatever the session knows: $session', async (row) => {
  const session: NodeJS.ProcessEnv = row.session
  for (const name of ['LANGUAGE', 'LANG', 'LC_ALL', 'LC_CTYPE', 'LC_MESSAGES'])
    vi.stubEnv(name, session[name])
  await startInUtf8()
  expect(await runProgram('locale', ['charmap'])).toEqual({ code: 0, output: 'UTF-8\n', errors: '' })
  expect(process.env.LANGUAGE).toBe(row.language)
})
