import type { MessageKey } from '../../../contracts/language/english'
import { clamp } from '../../canvas/camera/viewportGeometry'
import {
  canvasDocument,
  commitCanvas,
  selectElements,
  setSelectedEdgeId,
} from '../../canvas/document/canvasDocument'
import { useEditMode } from '../../canvas/interaction/editMode'
import type { CanvasEdge, CanvasRelationKind } from '../../canvascore/model/canvasEdge'
import { getCanvasRelationDefinition } from '../../canvascore/relations/relationDefinitions'
import type { IconComponent } from '../../shell/kit/createIcon'
import { GlassSurface } from '../../shell/kit/GlassSurface'
import { BookOpen, CornerUpRight, GitBranch, Link2, X } from '../../shell/kit/icons'
import { useKeyLayer } from '../../shell/kit/keyLayers'
import { ToolButton } from '../../shell/kit/ToolButton'
import { Tooltip } from '../../shell/kit/Tooltip'
import { t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import type { AssetCanvasRuntime } from '../AssetCanvasRuntime'
import { useBoardPlace } from '../useBoardPlace'
import { workspaceStore } from '../workspaceStore'
import './RelationChooser.css'

const RELATION_CHOOSER_WIDTH = 332
const RELATION_CHOOSER_HEIGHT = 48
const HEADER_SPACE = 20

interface RelationChoice {
  readonly kind: CanvasRelationKind
  readonly description: MessageKey
  readonly icon: IconComponent
}

const MANUAL_RELATION_CHOICES: readonly RelationChoice[] = [
  { kind: 'derived-from', description: '目标是源文件衍生出来的独立文件', icon: GitBranch },
  { kind: 'reference', description: '创作时参考了这个文件', icon: BookOpen },
  { kind: 'uses', description: '目标文件使用了源文件内容', icon: CornerUpRight },
  { kind: 'associated', description: '建立一个不带语义的关联', icon: Link2 },
]

/** Asks what a connector that has just been drawn means. */
export function handleRelationCreated({ id }: CanvasEdge): void {
  selectElements([])
  setSelectedEdgeId(id)
  workspaceStore.setState({ relationChooserEdgeId: id })
}

export function RelationChooser({ onStatus }: Pick<AssetCanvasRuntime, 'onStatus'>) {
  const isEditing = useEditMode()
  const edgeId = useStore(workspaceStore, (state) => state.relationChooserEdgeId)
  const edge = useStore(canvasDocument, ({ edges }) => edges.find(({ id }) => id === edgeId))
  return isEditing && edge && <Chooser key={edge.id} edge={edge} onStatus={onStatus} />
}

function Chooser({ edge, onStatus }: Pick<AssetCanvasRuntime, 'onStatus'> & { readonly edge: CanvasEdge }) {
  const place = useBoardPlace<HTMLDivElement>(({ live, size }) => {
    const { elements } = canvasDocument.getState()
    const ends = elements.filter(({ id }) => id === edge.sourceId || id === edge.targetId)
    const middle = (start: 'x' | 'y', length: 'width' | 'height') =>
      ends.reduce((sum, end) => sum + end[start] + end[length] / 2, 0) / Math.max(1, ends.length)
    const half = Math.min(RELATION_CHOOSER_WIDTH / 2, Math.max(24, size.width / 2 - 12))
    return {
      x: clamp(middle('x', 'width') * live.scale + live.x, half, size.width - half),
      y: clamp(
        middle('y', 'height') * live.scale + live.y - 14,
        RELATION_CHOOSER_HEIGHT + HEADER_SPACE,
        size.height - 12,
      ),
    }
  })
  useKeyLayer(true, { first: { escape: closeChooser } })
  return (
    <div ref={place} className="board-anchor relation-chooser">
      <GlassSurface shape="capsule" role="dialog" aria-label={t('选择关系类型')}>
        <span>{t('关系')}</span>
        {MANUAL_RELATION_CHOICES.map(({ kind, description, icon: Icon }) => (
          <Tooltip key={kind} content={t(description)}>
            <button type="button" onClick={() => updateManualRelation(edge.id, kind, onStatus)}>
              <Icon size={14} aria-hidden="true" />
              {t(getCanvasRelationDefinition(kind).label)}
            </button>
          </Tooltip>
        ))}
        <hr />
        <Tooltip content={t('保留当前判断')}>
          <ToolButton size="sm" icon={X} aria-label={t('关闭关系选择')} onClick={closeChooser} />
        </Tooltip>
      </GlassSurface>
    </div>
  )
}

function updateManualRelation(
  edgeId: string,
  relation: CanvasRelationKind,
  onStatus: AssetCanvasRuntime['onStatus'],
): void {
  const change = ({ label: _, confidence: __, ...edge }: CanvasEdge): CanvasEdge => ({
    ...edge,
    relation,
    state: 'confirmed',
    inferredBy: 'manual',
  })
  commitCanvas(({ edges }) => ({ edges: edges.map((edge) => (edge.id === edgeId ? change(edge) : edge)) }), {
    recordHistory: false,
  })
  closeChooser()
  onStatus(t('已标记为「{0}」', t(getCanvasRelationDefinition(relation).label)))
}

function closeChooser(): void {
  workspaceStore.setState({ relationChooserEdgeId: null })
}
