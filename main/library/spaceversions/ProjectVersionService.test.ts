import { afterEach, beforeEach, expect, test } from 'vitest'
import { describeFile, openTemporaryLibrary, type TemporaryLibrary } from '../../../tests/temporaryLibrary'
import { ProjectVersionService } from './ProjectVersionService'

let library: TemporaryLibrary
let projectId: string
let service: ProjectVersionService
/** Contents that can't be written back. */
let unwritable: string[]
let written: string[]

beforeEach(() => {
  library = openTemporaryLibrary()
  projectId = library.createProject('space').id
  unwritable = []
  written = []
  service = new ProjectVersionService(library.projects, library.assets, library.spaceVersions, {
    validateVersionForApply: async (assetId, versionId) => {
      library.assets.getVersionForApply(assetId, versionId)
    },
    applyVersion: async (assetId, versionId) => {
      const { sourceRelativePath, contentHash } = library.assets.getVersionForApply(assetId, versionId)
      if (unwritable.includes(contentHash)) throw new Error('Disk full')
      written.push(sourceRelativePath)
      return library.assets.applyVersion(assetId, versionId, {
        size: 1,
        modifiedAt: new Date().toISOString(),
      })
    },
  })
})
afterEach(() => library.remove())

function see(files: Record<string, string>) {
  const listed = Object.entries(files).map(([path, text]) => describeFile(path, text))
  library.assets.reconcileHashedFiles(projectId, listed)
  for (const { id, versions } of library.assets.list(projectId)) {
    const pending = versions.find((version) => version.state === 'pending')
    if (pending)
      library.assets.applyVersion(id, pending.id, { size: 1, modifiedAt: new Date().toISOString() })
  }
}

const hashOf = (text: string) => describeFile('', text).contentHash
const confirmedContents = () =>
  library.assets
    .list(projectId)
    .map(
      ({ versions, confirmedVersionId }) => versions.find(({ id }) => id === confirmedVersionId)?.contentHash,
    )
const canvas = () => library.projects.loadCanvas(projectId)?.payload
const payload = (...kinds: string[]) => JSON.stringify({ elements: kinds.map((kind) => ({ kind })) })

test('restoring puts canvas and versions back and keeps the state of before', async () => {
  see({ 'a.png': 'A1', 'b.png': 'B1', 'same.png': 'S' })
  const saved = service.create({ projectId, payload: payload('image', 'image', 'group', 'note') })
  expect(saved).toMatchObject({ ordinal: 1, name: '未添加说明', imageCount: 2, groupCount: 1, assetCount: 3 })
  expect(canvas()).toBe(payload('image', 'image', 'group', 'note'))
  see({ 'a.png': 'A2', 'b.png': 'B2', 'new.png': 'N' })
  library.projects.saveCanvas(projectId, payload('group'))

  const restored = await service.restore(projectId, saved.id)
  expect(confirmedContents()).toEqual(['A1', 'B1', 'N', 'S'].map(hashOf))
  expect(restored.assets).toEqual(library.assets.list(projectId))
  expect(restored.canvas.payload).toBe(payload('image', 'image', 'group', 'note'))
  const [restore, auto] = service.list(projectId)
  expect(restored.version).toEqual(restore)
  expect(restore).toMatchObject({ ordinal: 3, name: '恢复到 V1', restoredFromVersionId: saved.id })
  expect(auto).toMatchObject({ name: '恢复前的状态', kind: 'auto', imageCount: 0, groupCount: 1 })

  await service.restore(projectId, auto?.id ?? '')
  expect(confirmedContents()).toEqual(['A2', 'B2', 'N', 'S'].map(hashOf))
  expect(canvas()).toBe(payload('group'))
})

test.each([
  ['everything back', [], '空间恢复失败，当前状态已还原', ['a.png', 'b.png', 'a.png'], 'A2'],
  ['what it can', ['A2'], '空间恢复中断，请使用“恢复前的状态”重新恢复', ['a.png', 'b.png'], 'A1'],
])('a restore that fails half-way puts %s', async (_name, lost, message, order, firstContent) => {
  see({ 'a.png': 'A1', 'b.png': 'B1' })
  const saved = service.create({ projectId, payload: payload('image') })
  see({ 'a.png': 'A2', 'b.png': 'B2' })
  library.projects.saveCanvas(projectId, payload('group'))
  unwritable = ['B1', ...lost].map(hashOf)

  await expect(service.restore(projectId, saved.id)).rejects.toThrow(message)
  expect(written).toEqual(order)
  expect(confirmedContents()).toEqual([firstContent, 'B2'].map(hashOf))
  expect(canvas()).toBe(payload('group'))
})

test('a damaged or unknown state changes nothing', async () => {
  see({ 'a.png': 'A1' })
  const saved = service.create({ projectId, payload: payload('image') })
  for (const damaged of ['null', '{"elements":']) {
    expect(() => service.create({ projectId, payload: damaged })).toThrow('空间状态数据无效')
  }
  await expect(service.restore(projectId, projectId)).rejects.toThrow('空间版本不存在')
  library.database
    .prepare("UPDATE project_versions SET asset_version_map = json_object('gone', 'gone')")
    .run()
  await expect(service.restore(projectId, saved.id)).rejects.toThrow(
    '空间版本中的部分图片已不在当前空间，无法完整恢复',
  )
  expect(canvas()).toBe(payload('image'))
  expect(service.list(projectId)).toEqual([saved])
})
