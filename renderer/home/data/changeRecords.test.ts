import { expect, test, vi } from 'vitest'
import type { ProjectFile } from '../../../contracts/spaces/fileIndexRecords'
import type { LocalProject } from '../../../contracts/spaces/spaceRecords'

const files = ['a.jpg', 'b.jpg', 'c.jpg'].map((name) => {
  const file = { id: name, projectId: 'space', relativePath: name, name, extension: 'jpg', size: 1 }
  return { ...file, modifiedAt: '2026-01-01T00:00:00Z', contentHash: name } as ProjectFile
})
let finishRead = () => {}
let isFinished: Promise<void>
const holdRead = () => {
  isFinished = new Promise((resolve) => {
    finishRead = resolve
  })
}
let status = 'ok'
vi.stubGlobal('briskLoom', {
  setWorking: async () => {},
  listProjectFilePage: () => isFinished.then(() => ({ status, files, nextCursor: null })),
  listProjectAssetPage: async () => ({ status: 'ok', assets: [], nextCursor: null }),
  listProjectChanges: async () => ({ summary: { fileCount: files.length, writeCount: 0 }, change: null }),
})

test('a change shows at once, and no read that began before it brings the old files back', async () => {
  const { appStore, NO_OPEN_SPACE } = await import('../appStore')
  const { changeRecords } = await import('./changeRecords')
  const { loadProjectData } = await import('./loadProjectData')
  const { outdateSnapshots } = await import('./spaceSnapshots')
  const readShown = () => appStore.getState().files.map(({ relativePath }) => relativePath)
  const open = () => appStore.setState({ ...NO_OPEN_SPACE, activeProject: { id: 'space' } as LocalProject })

  open()
  holdRead()
  const firstRead = loadProjectData('space')
  finishRead()
  await firstRead
  expect(readShown()).toEqual(['a.jpg', 'b.jpg', 'c.jpg'])

  outdateSnapshots('space')
  holdRead()
  const secondRead = loadProjectData('space')
  const movedFiles = [{ fileId: 'a.jpg', relativePath: 'z/a.jpg' }]
  await changeRecords('space', { removedFileIds: ['b.jpg'], movedFiles })
  expect(readShown()).toEqual(['c.jpg', 'z/a.jpg'])
  finishRead()
  await secondRead
  expect(readShown()).toEqual(['c.jpg', 'z/a.jpg'])
  expect(appStore.getState().fileCounts.get('space')).toBe(2)

  // Changed while it is closed, and opened again.
  appStore.setState(NO_OPEN_SPACE)
  await changeRecords('space', { removedFileIds: ['c.jpg'] })
  open()
  await loadProjectData('space')
  expect(readShown()).toEqual(['z/a.jpg'])
})

test('a space that changes while it is read is no failure as long as files are imported or deleted', async () => {
  const { appStore, NO_OPEN_SPACE } = await import('../appStore')
  const { loadProjectData } = await import('./loadProjectData')
  const { dropSnapshots } = await import('./spaceSnapshots')
  const { beginWork } = await import('../../shell/beginWork')
  status = 'stale'
  dropSnapshots('space')
  appStore.setState({ ...NO_OPEN_SPACE, activeProject: { id: 'space' } as LocalProject })
  expect(await loadProjectData('space')).toBe('failed')
  beginWork()
  expect(await loadProjectData('space')).toBe('overtaken')
  expect(appStore.getState().projectError).toBe('')
})
