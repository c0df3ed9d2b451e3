import { useEffect, useMemo } from 'react'
import { extractImagePaletteDetails } from '../../canvascore/media/extractImagePalette'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { useStore } from '../../shell/store/createStore'
import type { FileManagerViewProps } from '../FileManagerViewProps'
import { fileManagerStore } from '../fileManagerStore'
import type { FileManagerColorKey } from '../viewOptions'
import { classifyFileManagerPalette } from './classifyColors'
import {
  type ColorIndex,
  getFileManagerColorIndexKey,
  getFileManagerColorSource,
  readColorIndex,
  writeColorIndex,
} from './colorIndex'

/** Pictures that are looked at together: loading one leaves the page idle for most of its time. */
const PICTURES_AT_ONCE = 4
const LONGEST_WAIT = 500
const SCROLL_PAUSE = 80

/**
 * Finds the colours of a space's pictures while the filter is open or set, in the page's idle moments. What was found
 * is kept, so that each picture is looked at once.
 */
export function useColorScan({ project, elements, loading, scanning }: FileManagerViewProps): void {
  const isWanted = useStore(
    fileManagerStore,
    ({ openMenu, colorFilter }) => openMenu === 'filter' || colorFilter !== null,
  )
  const isPossible = isWanted && !loading && !scanning && elements.length > 0
  useEffect(() => {
    if (!isPossible) return
    const scan = new AbortController()
    findColors(project.id, elements, scan.signal).catch(() => {})
    return () => scan.abort()
  }, [isPossible, project.id, elements])
}

async function findColors(
  projectId: string,
  elements: readonly CanvasImageElement[],
  signal: AbortSignal,
): Promise<void> {
  const known = fileManagerStore.getState().colorIndex ?? (await readColorIndex(projectId))
  const sources = new Map<string, string>()
  const index = new Map<string, FileManagerColorKey | null>()
  for (const element of elements) {
    const source = getFileManagerColorSource(element)
    if (!source) continue
    const key = getFileManagerColorIndexKey(element)
    const color = known.get(key)
    if (color === undefined) sources.set(key, source)
    else index.set(key, color)
  }
  const waiting = sources.entries()
  const findNext = async () => {
    for (const [key, source] of waiting) {
      await waitForFileManagerColorScanSlot()
      if (signal.aborted) return
      const palette = await extractImagePaletteDetails(source).catch(() => [])
      index.set(key, classifyFileManagerPalette(palette))
    }
  }
  await Promise.all(Array.from({ length: PICTURES_AT_ONCE }, findNext))
  const { projectId: openId, colorIndex } = fileManagerStore.getState()
  if (openId !== projectId) return
  if (signal.aborted) {
    // The scan that took over has begun without these, or has ended already.
    fileManagerStore.setState({ colorIndex: new Map([...index, ...(colorIndex ?? [])]) })
    return
  }
  // Files that are gone are left out by now.
  fileManagerStore.setState({ colorIndex: index })
  if (sources.size > 0 || index.size !== known.size) await writeColorIndex(projectId, index)
}

/** Resolves when the files stand still and the page has nothing else to do. */
async function waitForFileManagerColorScanSlot(): Promise<void> {
  while (fileManagerStore.getState().isScrolling) {
    await new Promise((resolve) => setTimeout(resolve, SCROLL_PAUSE))
  }
  await new Promise((resolve) => requestIdleCallback(resolve, { timeout: LONGEST_WAIT }))
}

/** The index once it knows all pictures of the space: until then nothing is filtered by colour. */
export function useCompleteColorIndex(elements: readonly CanvasImageElement[]): ColorIndex | null {
  const index = useStore(fileManagerStore, (state) => (state.colorFilter ? state.colorIndex : null))
  return useMemo(() => {
    const isComplete =
      index !== null &&
      elements.every(
        (element) => !getFileManagerColorSource(element) || index.has(getFileManagerColorIndexKey(element)),
      )
    return isComplete ? index : null
  }, [index, elements])
}
