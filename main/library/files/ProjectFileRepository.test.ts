import { afterEach, beforeEach, expect, test } from 'vitest'
import { describeFile, openTemporaryLibrary, type TemporaryLibrary } from '../../../tests/temporaryLibrary'

let library: TemporaryLibrary
let projectId: string

beforeEach(() => {
  library = openTemporaryLibrary()
  projectId = library.createProject('space').id
})
afterEach(() => library.remove())

const paths = () => library.files.list(projectId).map((file) => file.relativePath)

test('a hash and its pixel size hold as long as size and time of the file do', () => {
  const { files } = library
  const original = { ...describeFile('a.png', 'old'), width: 3, height: 2 }
  files.upsertBatch(projectId, 'first', [original])
  expect(files.updateContentHashes(projectId, [original])).toEqual([original])
  files.upsertBatch(projectId, 'second', [original])
  const indexed = files.getByRelativePath(projectId, 'a.png')
  expect(indexed).toMatchObject({ contentHash: original.contentHash, width: 3, height: 2 })

  const touched = { ...original, modifiedAt: describeFile('a.png', 'old', 5).modifiedAt }
  files.upsertBatch(projectId, 'third', [{ ...touched, createdAt: touched.modifiedAt }])
  expect(files.updateContentHashes(projectId, [original])).toEqual([])
  const { width, height, ...rest } = indexed ?? {}
  expect(files.getByRelativePath(projectId, 'a.png')).toEqual({
    ...rest,
    modifiedAt: touched.modifiedAt,
    contentHash: null,
  })
})

test('an unchanged file costs no write', () => {
  const listed = [describeFile('a.png', 'A'), describeFile('b.txt', 'B')]
  const scan = () => {
    library.files.upsertBatch(projectId, 'scan', listed)
    const hashed = library.files.updateContentHashes(projectId, listed)
    library.assets.reconcileHashedFiles(projectId, hashed)
    Array.from(library.files.removeUnlisted(projectId, new Set(['a.png', 'b.txt']), new Map()))
    Array.from(library.assets.reconcileMissingSources(projectId))
    return hashed.length
  }
  scan()
  const before = library.files.getSummary(projectId)
  expect(scan()).toBe(2)
  expect(library.files.getSummary(projectId)).toEqual(before)
})

test('a listing removes what it lacks, except in folders that it could not open, and what came since', () => {
  const names = ['a.png', 'gone.png', 'locked/b.png', 'locked2/c.png', 'restored.png']
  const known = names.map((path) => describeFile(path, path))
  const later = ['imported.png', 'restored.png'].map((path) => describeFile(path, path, 5))
  library.files.upsertBatch(projectId, 'scan', known)
  library.files.upsertBatch(projectId, 'import', later)
  const knownFiles = new Map(known.map((file) => [file.relativePath, file]))
  Array.from(library.files.removeUnlisted(projectId, new Set(['a.png']), knownFiles, ['locked']))
  expect(paths()).toEqual(['a.png', 'imported.png', 'locked/b.png', 'restored.png'])
})

test('pages follow each other without a gap and turn stale when a file comes, goes or moves', () => {
  const { files } = library
  const names = ['A.png', 'a.png', 'b/1.png', 'b.png', 'ä.png', '图.png', '🎨.png']
  files.upsertBatch(
    projectId,
    'scan',
    names.map((name) => describeFile(name, name)),
  )
  const readPage = (cursor?: { afterPath: string; revision: number }) => {
    const page = files.listPage({ projectId, limit: 3, cursor })
    if (page.status === 'stale') return page.status
    return { names: page.files.map((file) => file.name), next: page.nextCursor ?? undefined }
  }
  const first = readPage()
  if (first === 'stale') throw new Error('A first page is never stale')
  const second = readPage(first.next)
  if (second === 'stale') throw new Error('Nothing has changed')
  expect([first.names, second.names]).toEqual([
    ['A.png', 'a.png', 'b.png'],
    ['1.png', 'ä.png', '图.png'],
  ])
  expect(readPage(second.next)).toEqual({ names: ['🎨.png'], next: undefined })
  expect(files.listPage({ projectId, limit: 7 })).toMatchObject({ nextCursor: null })

  files.updateContentHashes(projectId, [describeFile('a.png', 'a.png')])
  expect(readPage(first.next)).toEqual(second)
  files.upsertBatch(projectId, 'scan', [describeFile('new.png', 'new')])
  expect(readPage(first.next)).toBe('stale')

  // While a scan runs the reader goes on; when it ends before the list does, the list is read again.
  library.scanned.add(projectId)
  const during = readPage(first.next)
  expect(during).toMatchObject({ names: ['1.png', 'new.png', 'ä.png'] })
  library.scanned.clear()
  expect(during !== 'stale' && readPage(during.next)).toBe('stale')
  expect(() => files.listPage({ projectId: library.folder, limit: 1 })).toThrow('本地项目不存在')
})
