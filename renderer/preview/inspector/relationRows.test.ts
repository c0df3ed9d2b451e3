import assert from 'node:assert/strict'
import { test } from 'vitest'
import type { CanvasEdge } from '../../canvascore/model/canvasEdge'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { getRelationRows } from './relationRows'

const image = (name: string) =>
  ({ id: name, kind: 'image', label: name, asset: { originalName: name } }) as CanvasImageElement

/** Relation from one file to another, as the first of them sees it, and as the second does. */
const cases: readonly (readonly [
  relation: CanvasEdge['relation'],
  source: string,
  target: string,
  atSource: string | undefined,
  atTarget: string | undefined,
])[] = [
  ['derived-from', 'hero_v1.png', 'hero_v2.png', 'child 分支', 'parent 来源于'],
  ['branch', 'poster.png', 'logo.png', 'child 分支', 'parent 来源于'],
  ['branch', 'a/hero-rev3.jpg', 'Hero_0001.png', undefined, undefined],
  ['derivative', 'poster.png', 'logo.png', undefined, undefined],
  ['version', 'poster.png', 'logo.png', undefined, undefined],
  ['preview', 'logo_v1.png', 'logo version 12.psd', undefined, undefined],
  ['preview', 'logo.png', 'banner.png', 'other 预览', 'other 预览'],
  ['delivery', 'hero_2024.png', 'hero.png', 'other 交付', 'other 交付'],
  [undefined, '_v_2.png', '_v_3.png', 'other 普通关联', 'other 普通关联'],
  ['associated', 'hero.png', 'hero_v2.png', 'other 普通关联', 'other 普通关联'],
]

test('lists what a file is related to, but not its versions', () => {
  for (const [relation, sourceId, targetId, atSource, atTarget] of cases) {
    const [source, target] = [image(sourceId), image(targetId)]
    const edge: CanvasEdge = { id: 'edge', sourceId, targetId, relation }
    const describe = (element: CanvasImageElement, edges: readonly CanvasEdge[]) =>
      getRelationRows(element, edges, [source, target]).map(({ kind, label }) => `${kind} ${label}`)[0]
    assert.equal(describe(source, [edge]), atSource, `${relation} at ${sourceId}`)
    assert.equal(describe(target, [edge]), atTarget, `${relation} at ${targetId}`)
    assert.equal(describe(source, [{ ...edge, state: 'suggested' }]), undefined)
    assert.deepEqual(getRelationRows(source, [edge], [source]), [])
  }
})
