import { expect, test } from 'vitest'
import { isMoved } from '../camera/responsiveLayout'
import { type Alignment, alignElements, distributeElements } from './alignElements'
import { describeOrder } from './arrangeElements'

const items = [
  { id: 'a', x: 0, y: 10, width: 100, height: 20 },
  { id: 'b', x: 50, y: 0, width: 10, height: 100 },
  { id: 'c', x: 200, y: 50, width: 40, height: 10 },
]

const corners = (places: ReturnType<typeof alignElements>) =>
  [...(places ?? [])].map(([id, { x, y }]) => [id, x, y])

test.each<[Alignment, 'x' | 'y', number[]]>([
  ['left', 'x', [0, 0, 0]],
  ['center', 'x', [70, 115, 100]],
  ['right', 'x', [140, 230, 200]],
  ['top', 'y', [0, 0, 0]],
  ['middle', 'y', [40, 0, 45]],
  ['bottom', 'y', [80, 0, 90]],
])('aligned "%s", elements move along one axis', (alignment, axis, positions) => {
  const expected = items.map((item, index) => {
    const { x, y } = { ...item, [axis]: positions[index] }
    return [item.id, x, y]
  })
  expect(corners(alignElements(items, alignment))).toEqual(expected)
  expect(alignElements(items.slice(1, 2), alignment)).toBeUndefined()
})

test('distributed elements stand between the first and the last, even where they overlap', () => {
  expect(corners(distributeElements(items, 'horizontal'))).toEqual([
    ['a', 0, 10],
    ['b', 145, 0],
    ['c', 200, 50],
  ])
  expect(corners(distributeElements(items, 'vertical'))).toEqual([
    ['b', 50, 0],
    ['a', 0, 65],
    ['c', 200, 50],
  ])
  expect(distributeElements(items.slice(1), 'vertical')).toBeUndefined()
})

test('a new order is told in words', () => {
  const layout = { layoutMode: 'square', layoutSize: 'small' } as const
  expect(describeOrder({ key: 'name', direction: 'asc', groupKey: 'none', ...layout }, 3)).toBe(
    '按名字升序排列 3 个文件',
  )
  expect(describeOrder({ key: 'size', direction: 'desc', groupKey: 'type', ...layout }, 3)).toBe(
    '已按类型分组，组内按大小降序排列 3 个文件',
  )
})

test('a layout that moves nothing by a pixel is none', () => {
  const places = new Map([['a', { x: 1, y: 10, width: 100, height: 20 }]])
  expect([1, 0.5].map((scale) => isMoved(items, places, scale))).toEqual([true, false])
})
