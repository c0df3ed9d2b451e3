import { expect, test } from 'vitest'
import { formatFileManagerCountBadge, getNearestLayoutSizeIndex, getSortPreferenceLabel } from './viewOptions'

test('counts, sizes and sort choices keep to what a menu can show', () => {
  expect([99, 100, 0, -3].map(formatFileManagerCountBadge)).toEqual(['99', '99+', '0', '0'])
  expect([-0.4, 1.49, 1.5, 7].map(getNearestLayoutSizeIndex)).toEqual([0, 1, 2, 2])
  expect(getSortPreferenceLabel('modified', 'desc')).toBe('修改时间 · 新 → 旧')
})
