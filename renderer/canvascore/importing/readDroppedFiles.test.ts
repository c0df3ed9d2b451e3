import { expect, test } from 'vitest'
import { readDroppedFiles } from './readDroppedFiles'
import { isDesktopSystemPreviewFile, isSupportedAssetFile } from './supportedFiles'

let [openFiles, mostOpenFiles] = [0, 0]

function fileEntry(fullPath: string, isReadable = true) {
  const name = fullPath.slice(fullPath.lastIndexOf('/') + 1)
  const file = async (resolve: (file: File) => void, reject: (error: Error) => void) => {
    openFiles += 1
    mostOpenFiles = Math.max(mostOpenFiles, openFiles)
    await new Promise((wake) => setTimeout(wake))
    openFiles -= 1
    if (isReadable) resolve(new File([], name))
    else reject(new Error('gone'))
  }
  return { name, fullPath, isFile: true, isDirectory: false, file }
}

/** A folder whose reader hands out its children in batches, as browsers do. */
function folderEntry(fullPath: string, children: object[]) {
  const rest = [...children]
  const readEntries = (resolve: (entries: object[]) => void) => resolve(rest.splice(0, 25))
  return { fullPath, isFile: false, isDirectory: true, createReader: () => ({ readEntries }) }
}

function drop(entries: (object | null)[], files: File[] = []): DataTransfer {
  const items = entries.map((entry) => ({ kind: 'file', webkitGetAsEntry: () => entry }))
  return { items: [...items, { kind: 'string' }], files } as unknown as DataTransfer
}

test('folders are read whole and in order, hidden ones not at all', async () => {
  const names = Array.from({ length: 40 }, (_, index) => `/set/${index}.png`)
  const hidden = ['.git', 'lost+found', 'System Volume Information'].map((name) => ({
    fullPath: `/set/${name}`,
    isFile: false,
    isDirectory: true,
  }))
  const inner = folderEntry('/set/inner', [fileEntry('/set/inner/x.png')])
  // Disks may list a folder in any order.
  const set = folderEntry('/set', [inner, ...hidden, ...names.toReversed().map((name) => fileEntry(name))])
  const singles = Array.from({ length: 60 }, (_, index) => fileEntry(`/single ${index}.png`))
  const files = await readDroppedFiles(drop([set, ...singles]))
  expect(files.map(({ relativePath }) => relativePath)).toEqual([
    ...names.map((name) => name.slice(1)),
    'set/inner/x.png',
    ...singles.map(({ name }) => name),
  ])
  expect(mostOpenFiles).toBe(16)
})

test('one file that cannot be read fails the drop', async () => {
  await expect(readDroppedFiles(drop([fileEntry('/a.png'), fileEntry('/b.png', false)]))).rejects.toThrow(
    'gone',
  )
})

test('a drop without entries gives its plain list', async () => {
  const files = await readDroppedFiles(drop([null], [new File([], 'a.png'), new File([], '.hidden')]))
  expect(files.map(({ file, relativePath }) => [file.name, relativePath])).toEqual([['a.png', undefined]])
})

test.each([
  ['data.JSON', true, true],
  ['Logo #2.pdf', true, false],
  ['refs\\photo.DNG', true, true],
  ['README', false, false],
  ['.env.json', false, true],
  ['refs/~$data.json', false, true],
  ['tool.exe', false, false],
])('%s is supported: %s, opens in the system: %s', (name, isSupported, isSystemPreviewed) => {
  expect(isSupportedAssetFile(new File([], name))).toBe(isSupported)
  expect(isDesktopSystemPreviewFile(name)).toBe(isSystemPreviewed)
})
