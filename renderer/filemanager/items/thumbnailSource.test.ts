import { describe, expect, test } from 'vitest'
import { makeTestFile } from '../entries/makeTestFile'
import {
  getFileManagerThumbnailFallback,
  getFileManagerThumbnailSource,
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
