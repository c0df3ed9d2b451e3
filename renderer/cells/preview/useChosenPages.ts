import { type RefObject, useEffect, useState } from 'react'
import { useKeyLayer } from '../../shell/kit/keyLayers'

/** The words of a larger catalogue would fill the memory. */
const MOST_PAGES = 300

/** The pages that the selection reaches. They have to keep their words out of view, or these would not be copied. */
export function useChosenPages(surface: RefObject<HTMLElement | null>, pageCount: number): readonly number[] {
  const [[first, end], setRange] = useState<readonly [first: number, end: number]>([0, 0])
  useEffect(() => {
    const follow = () => {
      const range = findRange(surface.current, pageCount)
      setRange((known) => (known.every((page, index) => page === range[index]) ? known : range))
    }
    document.addEventListener('selectionchange', follow)
    return () => document.removeEventListener('selectionchange', follow)
  }, [surface, pageCount])
  // The browser itself would only select the pages that are there.
  useKeyLayer(true, {
    last: { 'mod+a': () => surface.current && getSelection()?.selectAllChildren(surface.current) },
  })
  const count = Math.min(end, pageCount) - first
  return Array.from({ length: Math.min(count, MOST_PAGES) }, (_, index) => first + index)
}

function findRange(surface: HTMLElement | null, pageCount: number): readonly [first: number, end: number] {
  const selection = getSelection()
  if (!surface || !selection || selection.isCollapsed) return [0, 0]
  if (selection.anchorNode?.contains(surface) && selection.focusNode?.contains(surface)) return [0, pageCount]
  const reached = [...surface.querySelectorAll<HTMLElement>('.pdf-page')].filter((page) =>
    selection.containsNode(page, true),
  )
  return [Number(reached[0]?.dataset.page ?? 0), Number(reached.at(-1)?.dataset.page ?? -1) + 1]
}
