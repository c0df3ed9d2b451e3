import type { CanvasEdge } from '../../canvascore/model/canvasEdge'
import type { CanvasElement, CanvasImageElement } from '../../canvascore/model/canvasElement'
import { createStore } from '../../shell/store/createStore'
import { appendBelow } from './appendBelow'
import { createUndoHistory } from './undoHistory'

export interface Point {
  readonly x: number
  readonly y: number
}

/** A connector that is being drawn, in world units. */
export interface DraftEdge {
  readonly sourceId: string
  readonly from: Point
  readonly to: Point
}

/** What a step of the history holds. Of the elements, only what the board owns of them comes back. */
export interface CanvasContent {
  readonly elements: readonly CanvasElement[]
  readonly edges: readonly CanvasEdge[]
  /** Images that somebody has taken off the board. Their files are still in the space. */
  readonly removedIds: ReadonlySet<string>
}

/** The board of the open space. Lists and elements are never changed in place. */
export interface CanvasDocument extends CanvasContent {
  /**
   * What stands on the board: the space's files at their places, with their comments, and stored groups. An element
   * whose file and place are unchanged stays the same object.
   */
  readonly elements: readonly CanvasElement[]
  /** As `elements`, but untouched by a drag that is under way. */
  readonly structureElements: readonly CanvasElement[]
  /**
   * The space's own element of each image, also of removed ones, by its identifier. Sort and group these: the order is
   * remembered by their instances.
   */
  readonly files: ReadonlyMap<string, CanvasImageElement>
  /** The first is the primary one. */
  readonly selectedIds: readonly string[]
  readonly selectedEdgeId: string | null
  readonly draftEdge: DraftEdge | null
  readonly draggingElementId: string | null
}

const NOTHING_CHOSEN = { selectedIds: [], selectedEdgeId: null, draftEdge: null } as const

export const canvasDocument = createStore<CanvasDocument>({
  elements: [],
  structureElements: [],
  edges: [],
  removedIds: new Set(),
  files: new Map(),
  ...NOTHING_CHOSEN,
  draggingElementId: null,
})

const history = createUndoHistory<CanvasContent>()

/** Puts a space's board in the place of the last one. Nothing of that can be undone. */
export function resetCanvas(board: CanvasContent & Pick<CanvasDocument, 'files'>): void {
  history.clear()
  canvasDocument.setState({
    ...board,
    structureElements: board.elements,
    ...NOTHING_CHOSEN,
    draggingElementId: null,
  })
}

export interface CanvasChange {
  /** Images that are missing here leave the board, and stay away until somebody brings them back. */
  readonly elements?: readonly CanvasElement[]
  readonly edges?: readonly CanvasEdge[]
}

export interface ChangeOptions {
  /** Whether the change is a step that can be undone. */
  readonly recordHistory?: boolean
}

/**
 * What somebody does to the board: each change is a step, also one that changes nothing. Relations go with the elements
 * that they join.
 */
export function commitCanvas(
  change: CanvasChange | ((content: CanvasContent) => CanvasChange),
  { recordHistory = true }: ChangeOptions = {},
): void {
  const before = canvasDocument.getState()
  const { elements = before.elements, edges = before.edges } =
    typeof change === 'function' ? change(before) : change
  if (recordHistory) history.record(contentOf(before))
  else history.dropUndone()
  showContent({ elements, edges, removedIds: findRemoved(before, elements) })
}

/**
 * Gives some elements other places and sizes, as a layout does; all others stay where they are. Without a step, what was
 * undone can still be redone.
 */
export function placeElements(
  placed: readonly CanvasElement[],
  { recordHistory = true }: ChangeOptions = {},
): void {
  const places = new Map(placed.map((element) => [element.id, element]))
  const before = canvasDocument.getState()
  if (recordHistory) history.record(contentOf(before))
  showContent({
    ...contentOf(before),
    elements: before.elements.map((element) => takePlace(element, places.get(element.id))),
  })
}

export function updateElement(id: string, updates: Partial<CanvasElement>): void {
  commitCanvas(({ elements }) => ({
    elements: elements.map((element) => (element.id === id ? mergeElement(element, updates) : element)),
  }))
}

/** Takes an element off the board, with its relations. A file stays in its folder. */
export function deleteElement(id: string): void {
  commitCanvas(({ elements }) => ({ elements: elements.filter((element) => element.id !== id) }))
  canvasDocument.setState(NOTHING_CHOSEN)
}

export function deleteEdge(id: string): void {
  commitCanvas(({ edges }) => ({ edges: edges.filter((edge) => edge.id !== id) }))
  canvasDocument.setState({ selectedEdgeId: null, draftEdge: null })
}

/** Takes everything off the board. An empty one stays as it is. */
export function clearCanvas(): void {
  const { elements, edges } = canvasDocument.getState()
  if (elements.length === 0 && edges.length === 0) return
  commitCanvas({ elements: [], edges: [] })
  canvasDocument.setState(NOTHING_CHOSEN)
}

/**
 * Puts a board that was kept earlier in the place of the present one, as a step. Images that it doesn't know stand below
 * it, unless somebody has removed them.
 */
export function restoreCanvas({ elements, edges }: Required<CanvasChange>): void {
  const before = canvasDocument.getState()
  const removedIds = new Set(before.removedIds)
  for (const { id } of elements) removedIds.delete(id)
  history.record(contentOf(before))
  bringBack({ elements, edges, removedIds })
}

export function undo(): void {
  const content = history.undo(contentOf(canvasDocument.getState()))
  if (content) bringBack(content)
}

export function redo(): void {
  const content = history.redo(contentOf(canvasDocument.getState()))
  if (content) bringBack(content)
}

export function selectSingle(id: string | null): void {
  selectElements(id === null ? [] : [id])
}

export function selectElements(selectedIds: readonly string[]): void {
  canvasDocument.setState({ selectedIds, selectedEdgeId: null })
}

export function setSelectedEdgeId(selectedEdgeId: string | null): void {
  canvasDocument.setState({ selectedEdgeId })
}

export function setDraftEdge(draftEdge: DraftEdge | null): void {
  canvasDocument.setState({ draftEdge })
}

/** Merges a change into an element, which stays of its kind. */
export function mergeElement(element: CanvasElement, updates: Partial<CanvasElement>): CanvasElement {
  return { ...element, ...updates } as CanvasElement
}

/** Enters a finished drag: the step leads back to the elements as they were before it. */
export function commitDrag(before: readonly CanvasElement[], after: readonly CanvasElement[]): void {
  const content = contentOf(canvasDocument.getState())
  history.record({ ...content, elements: before })
  showContent({ ...content, elements: after })
}

/** The element as its file is now, at its place on the board and with what people wrote there. */
export function joinFile(element: CanvasImageElement, file: CanvasImageElement): CanvasImageElement {
  // Versions are projected anew whenever anything of a file has changed.
  if (element.asset.versions === file.asset.versions) return element
  const { note, comments, canvasGroupPath } = element.asset
  const isPlain = note === undefined && comments === undefined && canvasGroupPath === undefined
  return {
    ...element,
    src: file.src,
    previewSrc: file.previewSrc,
    label: file.label,
    asset: isPlain ? file.asset : { ...file.asset, note, comments, canvasGroupPath },
  }
}

/** The relations whose two ends are there. */
export function keepEdges(
  edges: readonly CanvasEdge[],
  elements: readonly CanvasElement[],
): readonly CanvasEdge[] {
  if (edges.length === 0) return edges
  const ids = new Set(elements.map(({ id }) => id))
  const kept = edges.filter(({ sourceId, targetId }) => ids.has(sourceId) && ids.has(targetId))
  return kept.length === edges.length ? edges : kept
}

function contentOf({ elements, edges, removedIds }: CanvasContent): CanvasContent {
  return { elements, edges, removedIds }
}

function showContent(content: CanvasContent): void {
  const { files } = canvasDocument.getState()
  const elements = joinFiles(content.elements, files)
  canvasDocument.setState({
    elements,
    structureElements: elements,
    edges: keepEdges(content.edges, elements),
    removedIds: content.removedIds,
  })
}

/** Shows an earlier content. Files have gone and come since, and stay as they are now. */
function bringBack(content: CanvasContent): void {
  const present = canvasDocument.getState().elements
  const known = new Set(content.elements.map(({ id }) => id))
  const newer = present.filter(
    ({ id, kind }) => kind === 'image' && !known.has(id) && !content.removedIds.has(id),
  )
  const elements = appendBelow(joinFiles(content.elements, canvasDocument.getState().files), newer)
  canvasDocument.setState({
    elements,
    structureElements: elements,
    edges: keepEdges(content.edges, elements),
    removedIds: content.removedIds,
    ...NOTHING_CHOSEN,
  })
}

/** Leaves out images whose file is gone, and an element that is there twice. */
function joinFiles(
  elements: readonly CanvasElement[],
  files: ReadonlyMap<string, CanvasImageElement>,
): readonly CanvasElement[] {
  const joined = new Map<string, CanvasElement>()
  for (const element of elements) {
    if (joined.has(element.id)) continue
    if (element.kind === 'group') {
      joined.set(element.id, element)
      continue
    }
    const file = files.get(element.id)
    if (file) joined.set(element.id, joinFile(element, file))
  }
  return [...joined.values()]
}

function findRemoved(before: CanvasContent, elements: readonly CanvasElement[]): ReadonlySet<string> {
  if (before.elements === elements) return before.removedIds
  const removedIds = new Set(before.removedIds)
  const present = new Set<string>()
  for (const { id } of elements) {
    present.add(id)
    removedIds.delete(id)
  }
  for (const { id, kind } of before.elements) if (kind === 'image' && !present.has(id)) removedIds.add(id)
  const isUnchanged =
    removedIds.size === before.removedIds.size && [...removedIds].every((id) => before.removedIds.has(id))
  return isUnchanged ? before.removedIds : removedIds
}

function takePlace(element: CanvasElement, placed: CanvasElement | undefined): CanvasElement {
  if (!placed) return element
  const { x, y, width, height, rotation } = placed
  const isInPlace =
    element.x === x &&
    element.y === y &&
    element.width === width &&
    element.height === height &&
    element.rotation === rotation
  return isInPlace ? element : { ...element, x, y, width, height, rotation }
}
