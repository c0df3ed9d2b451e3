import { expect, test } from 'vitest'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { buildFolderFrames, getFrameStatus } from './buildFolderFrames'

/** Pictures side by side, each 180 × 112. */
function place(...paths: string[]): CanvasImageElement[] {
  return paths.map((path, index) => {
    const folderPath = path.slice(0, Math.max(0, path.lastIndexOf('/'))) || undefined
    const asset = { sourceRelativePath: path, folderPath, createdAt: '', size: 10 }
    return { id: path, kind: 'image', x: index * 200, y: 0, width: 180, height: 112, asset } as never
  })
}

test('a frame surrounds exactly the pictures of its own folder', () => {
  const frames = buildFolderFrames(place('loose.png', 'a/one.png', 'a/b/two.png', 'a/three.png'), {})
  expect(frames).toEqual([
    { path: 'a/b', title: 'b', status: 'default', assetCount: 1, x: 376, y: -76, width: 228, height: 230 },
    { path: 'a', title: 'a', status: 'default', assetCount: 2, x: 176, y: -76, width: 628, height: 230 },
  ])
})

test.each([
  ['the viewed folder has no frame', ['a/1.png'], { folderScope: 'a/' }, []],
  ['types in a folder', ['a/1.png', 'a/2.mp4'], { folderScope: 'a', groupKey: 'type' }, ['视频', '图片']],
  ['a lone type', ['1.png', '2.png', 'old/3.mp4'], { groupKey: 'type' }, ['old · 归档']],
  ['a lone size', ['1.png', 'a/2.png'], { groupKey: 'size' }, ['1 MB 以下', 'a']],
  ['a nameless folder', [' /1.png'], {}, ['未命名目录']],
] as const)('frames of %s', (_, paths, options, titles) => {
  expect(buildFolderFrames(place(...paths), options).map(({ title }) => title)).toEqual(titles)
})

test.each([
  ['Projects/old', 'archive'],
  ['Inbox/old', 'inbox'],
  ['refs/new stuff', 'reference'],
  ['new stuff', 'default'],
])('the folder %s is of the kind %s', (path, status) => {
  expect(getFrameStatus(path)).toBe(status)
})
