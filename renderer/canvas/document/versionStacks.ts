import { useMemo } from 'react'
import {
  buildVersionStacks,
  getActiveHiddenElementIds,
  type VersionStackLayout,
} from '../../canvascore/relations/buildVersionStacks'
import { createStore, useStore } from '../../shell/store/createStore'
import { canvasDocument } from './canvasDocument'

/** The stacks that somebody has unfolded, by their ids. They stay so while the page lives. */
const unfolded = createStore({ ids: new Set<string>() as ReadonlySet<string> })

export function expandStack(id: string): void {
  unfolded.setState(({ ids }) => ({ ids: new Set(ids).add(id) }))
}

export function collapseStack(id: string): void {
  unfolded.setState(({ ids }) => ({ ids: new Set([...ids].filter((other) => other !== id)) }))
}

export interface VersionStacks {
  readonly layout: VersionStackLayout
  readonly expandedIds: ReadonlySet<string>
  /** The images that lie folded behind another one. */
  readonly hiddenIds: ReadonlySet<string>
}

/** Large families of versions, of which only the last stands on the board. A drag changes nothing here. */
export function useVersionStacks(): VersionStacks {
  const elements = useStore(canvasDocument, (document) => document.structureElements)
  const edges = useStore(canvasDocument, (document) => document.edges)
  const expandedIds = useStore(unfolded, ({ ids }) => ids)
  const layout = useMemo(
    () =>
      buildVersionStacks(
        elements,
        edges.filter(({ state }) => state !== 'suggested'),
      ),
    [elements, edges],
  )
  const hiddenIds = useMemo(() => getActiveHiddenElementIds(layout, expandedIds), [layout, expandedIds])
  return useMemo(() => ({ layout, expandedIds, hiddenIds }), [layout, expandedIds, hiddenIds])
}
