import { describe, expect, test, vi } from 'vitest'
import { makeTestFile } from '../entries/makeTestFile'
import {
  getFileManagerThumbnailFallback,
  getFileManagerThumbnailSource,
  getHeightInPixels,
  shouldMeasureFileManagerThumbnailRatio,
} from './thumbnailSource'

const address = (path: string, variant: string) =>
  `briskloom-asset://space/${path}?variant=${variant}&revision=abc`

const picture = (previewSrc: string, asset = {}) => {
  const file = makeTestFile('a.jpg')
  return { ...file, src: address('a.jpg', 'original'), previewSrc, asset: { ...file.asset, ...asset } }
}

describe('thumbnails fit their place', () => {
  test.each([
    [512, 1, 'gallery'],
    [513, 1, 'canvas'],
    [1024, 1, 'canvas'],
    [1025, 1, 'preview'],
    [300, 2, 'canvas'],
    [600, 0.5, 'canvas'],
    [undefined, 1, 'gallery'],
  ])('height %s, ratio %s: %s', (height, ratio, variant) => {
    const element = picture(address('a.jpg', 'canvas'), { sourceWidth: 1000 * ratio, sourceHeight: 1000 })
    expect(getFileManagerThumbnailSource(element, height)).toBe(`${address('a.jpg', variant)}&thumbnail=3`)
  })

  test.each([
    ['a whole picture', 'a.jpg', [3000, 2000], 'equal-height', 400],
    ['a tall picture, cut to a square', 'a.jpg', [2000, 4000], 'square', 800],
    ['an icon', 'a.jpg', [48, 48], 'equal-height', 48],
    ['a drawing of the same size', 'a.svg', [48, 48], 'equal-height', 400],
  ] as const)('on a dense screen, %s', (_, name, [sourceWidth, sourceHeight], layoutMode, height) => {
    vi.stubGlobal('devicePixelRatio', 2)
    const file = makeTestFile(name)
    const element = { ...file, asset: { ...file.asset, sourceWidth, sourceHeight } }
    expect(getHeightInPixels(element, 200, layoutMode)).toBe(height)
    vi.unstubAllGlobals()
  })

  test.each(['briskloom-asset://space/a.jpg?variant=camera', 'data:image/png,x'])(
    '%s stays as it is',
    (source) => expect(getFileManagerThumbnailSource(picture(source), 300)).toBe(source),
  )

  test('a stand-in drawn in another language is drawn again', () => {
    const outdated = { ...makeTestFile('a.pdf'), src: 'data:image/svg+xml,old' }
    const source = getFileManagerThumbnailSource(outdated)
    expect(decodeURIComponent(source ?? '')).toContain('PDF 文件 · 点击预览')
  })

  test('a failed picture is tried in one other size', () => {
    expect(getFileManagerThumbnailFallback(address('a.jpg', 'gallery'), '')).toContain('variant=canvas')
    expect(getFileManagerThumbnailFallback(address('a.jpg', 'preview'), '')).toContain('variant=gallery')
    expect(getFileManagerThumbnailFallback(address('a.jpg', 'camera'), 'x')).toBeUndefined()
  })

  test('only a picture of unknown shape is measured', () => {
    const unknown = picture(address('a.jpg', 'canvas'), { sourceWidth: undefined, sourceHeight: undefined })
    expect(shouldMeasureFileManagerThumbnailRatio(unknown, undefined, 'equal-height')).toBe(true)
    expect(shouldMeasureFileManagerThumbnailRatio(unknown, undefined, 'square')).toBe(false)
    const known = picture(address('a.jpg', 'canvas'), { sourceWidth: 3, sourceHeight: 2 })
    expect(shouldMeasureFileManagerThumbnailRatio(known, undefined, 'equal-height')).toBe(false)
  })
})
