import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { dialogs } from './dialogs'

test.runIf(process.platform === 'linux')('dialogs open in a session that knows only ASCII', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'briskloom-dialogs-'))
  const program = join(folder, 'zenity')
  writeFileSync(program, '#!/bin/sh\n[ "$LC_ALL" = C.UTF-8 ] || exit 255\necho /home/me/图片\n')
  chmodSync(program, 0o755)
  vi.stubEnv('PATH', folder + delimiter + process.env.PATH)
  vi.stubEnv('LC_ALL', 'C')
  expect(await dialogs.chooseFolder({ title: '选择文件夹' })).toBe('/home/me/图片')
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})
