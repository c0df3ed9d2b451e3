import { closeSync, mkdtempSync, openSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { hasWriter } from './hasWriter'

test.runIf(process.platform === 'linux')(
  'whoever has a film open may go on writing it, but not after any pause',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'briskloom-writer-'))
    const cases: [access: string, minutes: number, mayGoOn: boolean][] = [
      ['a', 30, true],
      ['a', 90, false],
      ['r+', 0.5, true],
      ['r+', 2, false],
      ['r', 0.5, false],
    ]
    const films = cases.map(([access], number) => {
      const path = join(folder, `${number}.mp4`)
      writeFileSync(path, 'film')
      return { path, program: openSync(path, access) }
    })
    const found: typeof cases = []
    for (const [number, { path }] of films.entries()) {
      const [access = '', minutes = 0] = cases[number] ?? []
      found.push([access, minutes, await hasWriter(path, minutes * 60_000)])
    }
    for (const { program } of films) closeSync(program)
    rmSync(folder, { recursive: true })
    expect(found).toEqual(cases)
  },
)
