import { expect, test } from 'vitest'
import type { ProjectFile } from '../../../contracts/spaces/fileIndexRecords'
import { createDesktopFileElements } from '../../canvascore/projection/createDesktopFileElements'
import { getPictureSource } from './pictureSource'

test('a new photo shows the small picture that its camera has left, until it has been read itself', () => {
  const stamp = 'data:image/jpeg;base64,AAAA'
  const names = { relativePath: 'a.jpg', name: 'a.jpg', extension: 'jpg' }
  const photo = { id: 'a', projectId: 'S', ...names, size: 1, width: 40, height: 30, modifiedAt: '' }
  const readSource = (file: ProjectFile) => {
    const [element] = createDesktopFileElements('S', [file], [], { layout: false })
    return element && getPictureSource(element, 'list')
  }
  expect(readSource({ ...photo, contentHash: null, stamp })).toBe(stamp)
  expect(readSource({ ...photo, contentHash: 'a'.repeat(64) })).toContain('variant=list')
})
