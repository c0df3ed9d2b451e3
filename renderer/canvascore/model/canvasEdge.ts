import { generateId } from './generateId'
import { isAbsentOr, isFilledText, isOneOf, isRecordOf, isShare } from './recordTests'

const relationKinds = [
  'version',
  'branch',
  'derived-from',
  'reference',
  'uses',
  'derivative',
  'associated',
  'delivery',
  'contains',
  'preview',
] as const

export type CanvasRelationKind = (typeof relationKinds)[number]

/** A relation from one element to another. */
export interface CanvasEdge {
  readonly id: string
  readonly sourceId: string
  readonly targetId: string
  /** Absent means "associated". */
  readonly relation?: CanvasRelationKind
  /** Absent means confirmed; a suggested relation waits for the user. */
  readonly state?: 'confirmed' | 'suggested'
  readonly label?: string
  readonly confidence?: number
  readonly inferredBy?: 'manual' | 'ai' | 'structure' | 'local'
}

const edgeTests = {
  id: isFilledText,
  sourceId: isFilledText,
  targetId: isFilledText,
  relation: isAbsentOr(isOneOf(...relationKinds)),
  state: isAbsentOr(isOneOf('confirmed', 'suggested')),
  label: isAbsentOr((label) => typeof label === 'string' && label.length >= 1 && label.length <= 80),
  confidence: isAbsentOr(isShare),
  inferredBy: isAbsentOr(isOneOf('manual', 'ai', 'structure', 'local')),
}

export function isCanvasEdge(value: unknown): value is CanvasEdge {
  return isRecordOf(value, edgeTests)
}

export function createCanvasEdge(params: Omit<CanvasEdge, 'id'>): CanvasEdge {
  const { sourceId, targetId, relation, state, label, confidence, inferredBy } = params
  return {
    id: generateId('relation'),
    sourceId,
    targetId,
    relation: relation ?? 'associated',
    ...(state && { state }),
    ...(label && { label }),
    ...(confidence !== undefined && { confidence }),
    ...(inferredBy && { inferredBy }),
  }
}
