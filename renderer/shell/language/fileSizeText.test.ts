import { expect, test } from 'vitest'
import { formatFileSize, formatPreviewFileSize } from './fileSizeText'

test.each([
  [undefined, '大小未知', '—'],
  [0, '0 B', '0 B'],
  [1023, '1023 B', '1023 B'],
  [1536, '2 KB', '1.5 KB'],
  [100 * 1024, '100 KB', '100 KB'],
  [1024 ** 2 - 1, '1024 KB', '1024 KB'],
  [1024 ** 2, '1.0 MB', '1.0 MB'],
  [5000 * 1024 ** 3, '5000.0 GB', '5000 GB'],
])('%s bytes read %s in lists and %s on their own', (bytes, inLists, alone) => {
  expect([formatFileSize(bytes), formatPreviewFileSize(bytes)]).toEqual([inLists, alone])
})
