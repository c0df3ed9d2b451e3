import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { discoverImageApps } from './discoverImageApps'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'briskloom-apps-'))
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true, force: true })
})

test('bundles are found in the applications folder and one folder deeper, each name once', async () => {
  const applications = join(folder, 'Applications')
  const bundles = ['Krita.app', 'Tools/GIMP 3.app', 'Tools/Krita.app', 'Tools/deep/Sketch.app', 'Sketchy.app']
  for (const bundle of bundles) mkdirSync(join(applications, bundle), { recursive: true })
  vi.stubEnv('HOME', folder)
  const found = (await discoverImageApps('linux')).filter(({ path }) => path?.startsWith(folder))
  expect(found.sort((one, other) => one.name.localeCompare(other.name))).toEqual([
    { name: 'GIMP 3', iconUrl: '', path: join(applications, 'Tools/GIMP 3.app') },
    { name: 'Krita', iconUrl: '', path: expect.stringMatching(/Krita\.app$/) },
  ])
})

test('on Windows programs are found by their own name or that of their folder', async () => {
  for (const program of [
    'Paint Studio/start.exe',
    'Other/Krita.EXE',
    'Other/other.exe',
    'Krita/bin/krita.exe',
  ]) {
    mkdirSync(join(folder, program, '..'), { recursive: true })
    writeFileSync(join(folder, program), '')
  }
  for (const name of ['ProgramFiles(x86)', 'LOCALAPPDATA']) vi.stubEnv(name, '')
  vi.stubEnv('ProgramFiles', folder)
  vi.stubEnv('APPDATA', join(folder, 'gone'))
  const found = await discoverImageApps('win32')
  expect(found.map(({ name }) => name).sort()).toEqual(['Krita', 'start'])
})
