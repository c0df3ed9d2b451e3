import type { MessageKey } from '../../../contracts/language/english'
import type { CanvasRelationKind } from '../model/canvasEdge'

export interface CanvasRelationDefinition {
  readonly label: MessageKey
  /** Line of a confirmed relation; "subtle" is sparsely dashed. */
  readonly visual: 'solid' | 'dashed' | 'subtle'
  /** It matters which end is the source. */
  readonly directional: boolean
}

const CANVAS_RELATION_DEFINITIONS: Readonly<Record<CanvasRelationKind, CanvasRelationDefinition>> = {
  'derived-from': { label: '分支自', visual: 'solid', directional: true },
  reference: { label: '参考', visual: 'dashed', directional: true },
  uses: { label: '使用', visual: 'subtle', directional: true },
  associated: { label: '普通关联', visual: 'subtle', directional: false },
  version: { label: '版本', visual: 'subtle', directional: false },
  // Only older boards hold these two.
  branch: { label: '旧分支关系', visual: 'solid', directional: true },
  derivative: { label: '旧衍生关系', visual: 'solid', directional: true },
  delivery: { label: '交付', visual: 'subtle', directional: true },
  contains: { label: '包含', visual: 'subtle', directional: true },
  preview: { label: '预览', visual: 'subtle', directional: true },
}

export function getCanvasRelationDefinition(
  kind: CanvasRelationKind = 'associated',
): CanvasRelationDefinition {
  return CANVAS_RELATION_DEFINITIONS[kind]
}
