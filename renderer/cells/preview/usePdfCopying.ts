import type { PDFDocumentProxy } from 'pdfjs-dist'
import { type ClipboardEvent, type RefObject, useEffect, useMemo } from 'react'
import { previewStore } from '../../preview/previewStore'
import { useKeyLayer } from '../../shell/kit/keyLayers'
import { readPdfText } from './layPdfText'

/**
 * Lets people copy selected text. The browser itself would leave out pages that are out of view, because these have no
 * elements. Returns the handler of `copy` events.
 */
export function usePdfCopying(view: RefObject<HTMLElement | null>, file: PDFDocumentProxy | undefined) {
  const readSelection = useMemo(() => makeReader(file), [file])
  useKeyLayer(true, {
    last: { 'mod+a': () => view.current && getSelection()?.selectAllChildren(view.current) },
  })
  useEffect(() => {
    let last: Promise<string> | undefined
    // The page around the cell has the menu for copying, and opens it next.
    const tell = async () => {
      const reading = readSelection()
      last = reading
      if (!reading) return
      previewStore.setState({ chosenText: null })
      const chosenText = await reading
      if (reading === last) previewStore.setState({ chosenText })
    }
    addEventListener('blur', tell)
    return () => removeEventListener('blur', tell)
  }, [readSelection])
  return (event: ClipboardEvent) => {
    if (getSelection()?.isCollapsed) return
    const reading = readSelection()
    // Formatted text would be pasted as invisible as the words over the pages are.
    if (reading) void navigator.clipboard.write([new ClipboardItem({ 'text/plain': reading })])
    else event.clipboardData.setData('text/plain', String(getSelection()))
    event.preventDefault()
  }
}

/** The number of the page that contains an end of the selection; `NaN` after "select all". */
export function findPdfPage(end: Node | null | undefined): number {
  return Number(end?.parentElement?.closest<HTMLElement>('.pdf-page')?.dataset.page)
}

/** The returned function only reads the selected text if some of it is out of view. */
function makeReader(file: PDFDocumentProxy | undefined): () => Promise<string> | undefined {
  /** The browser returns the same range until another one is selected. */
  const readings = new WeakMap<Range, Promise<string>>()
  return () => {
    const selection = getSelection()
    if (!file || !selection || selection.isCollapsed) return
    const range = selection.getRangeAt(0)
    const first = findPdfPage(range.startContainer) || 1
    const last = findPdfPage(range.endContainer) || file.numPages
    const chosen = range.cloneContents()
    if (first === last || chosen.querySelectorAll('.pdf-text').length > last - first) return
    const reading = readings.get(range) ?? readPages(file, first, last, chosen)
    readings.set(range, reading)
    return reading
  }
}

async function readPages(
  file: PDFDocumentProxy,
  first: number,
  last: number,
  chosen: DocumentFragment,
): Promise<string> {
  for (const lineEnd of chosen.querySelectorAll('br')) lineEnd.replaceWith('\n')
  const texts: string[] = []
  for (let page = first; page <= last; page++) {
    const words = chosen.querySelector(`[data-page="${page}"] .pdf-text`)
    const read = () => file.getPage(page).then(readPdfText)
    // A damaged page has no text.
    texts.push(words?.textContent ?? (await read().catch(() => '')))
  }
  return texts.join('\n\n')
}
