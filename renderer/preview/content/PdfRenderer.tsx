import type { PDFDocumentProxy } from 'pdfjs-dist'
import { type RefObject, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { loadPdfRenderer } from '../../canvascore/previews/loadPdfRenderer'
import { joinClasses } from '../../shell/kit/joinClasses'
import { useInnerSize } from '../../shell/kit/useInnerSize'
import { useLatest } from '../../shell/kit/useLatest'
import { useStore } from '../../shell/store/createStore'
import { type PreviewState, previewStore } from '../previewStore'
import type { ContentRendererProps } from './ContentRendererProps'
import { PdfPage } from './PdfPage'
import { getPagesInView, getPdfLayout, getStartPosition, limitPosition, type PdfLayout } from './pdfLayout'
import './PdfRenderer.css'

interface OpenPdf {
  readonly file: PDFDocumentProxy
  /** Width by height of the first page. */
  readonly ratio: number
}

/** The pages of a document, one below the other. */
export function PdfRenderer(props: ContentRendererProps) {
  const { src, name, isShown, onReady } = props
  const box = useRef<HTMLDivElement>(null)
  const stage = useInnerSize(box)
  const rotation = useStore(previewStore, (state) => state.rotation)
  const pdf = usePdf(src, props)
  const ratio = pdf && (rotation % 180 === 0 ? pdf.ratio : 1 / pdf.ratio)
  const layout = useMemo(
    () => (pdf && ratio && stage.height > 0 ? getPdfLayout(stage, ratio, pdf.file.numPages) : undefined),
    [pdf, ratio, stage],
  )
  return (
    <div
      ref={box}
      role="document"
      aria-label={name}
      className={joinClasses('pdf preview-fading', isShown && 'is-shown')}
    >
      {pdf && layout && <Pages file={pdf.file} layout={layout} rotation={rotation} onReady={onReady} />}
    </div>
  )
}

function usePdf(src: string, props: ContentRendererProps): OpenPdf | undefined {
  const [pdf, setPdf] = useState<OpenPdf>()
  const latest = useLatest(props)
  useEffect(() => {
    let isWanted = true
    let close = () => {}
    const load = async () => {
      const renderer = await loadPdfRenderer()
      if (!isWanted) return
      const opened = renderer.open(src)
      close = opened.close
      const file = await opened.document
      const { width, height } = (await file.getPage(1)).getViewport({ scale: 1 })
      if (isWanted) setPdf({ file, ratio: width / height })
    }
    // Damaged, or closed with a password.
    load().catch(() => isWanted && latest.current.onError())
    return () => {
      isWanted = false
      close()
    }
  }, [src, latest])
  return pdf
}

interface PagesProps {
  readonly file: PDFDocumentProxy
  readonly layout: PdfLayout
  readonly rotation: number
  onReady(): void
}

/** While a zoom goes on, the pages are only stretched. */
const REST_DURATION = 200

function Pages({ file, layout, rotation, onReady }: PagesProps) {
  const column = useRef<HTMLDivElement>(null)
  const isMirrored = useStore(previewStore, (state) => state.isMirrored)
  const { first, last, sharpZoom } = useScrolling(column, layout)
  const pages = Array.from({ length: last - first + 1 }, (_, index) => first + index)
  return (
    <div
      ref={column}
      className="pdf-pages"
      style={{ width: layout.width, height: (last - first + 1) * layout.slot }}
    >
      {pages.map((page) => (
        <div
          key={page}
          className="pdf-page"
          style={{
            top: (page - first) * layout.slot,
            height: layout.height,
            transform: isMirrored ? 'scaleX(-1)' : undefined,
          }}
        >
          <PdfPage
            file={file}
            number={page + 1}
            width={layout.width}
            height={layout.height}
            zoom={sharpZoom}
            rotation={rotation}
            onDrawn={onReady}
          />
        </div>
      ))}
    </div>
  )
}

/** Moves the pages by hand: a document of thousands is longer than a page of the browser can be. */
function useScrolling(column: RefObject<HTMLElement | null>, layout: PdfLayout) {
  /** The point of the document that lies in the stage's middle when nothing is panned. */
  const position = useRef(getStartPosition(layout))
  const [[first, last], setRange] = useState(() =>
    getPagesInView(position.current, layout, previewStore.getState()),
  )
  const [sharpZoom, setSharpZoom] = useState(1)
  const shown = useRef({ layout, first })

  useLayoutEffect(() => {
    // Another width of the window keeps the place in the text.
    position.current *= layout.total / shown.current.layout.total
    shown.current = { layout, first }

    const draw = () => {
      const state = previewStore.getState()
      const { zoom, pan } = state
      const x = layout.stage.width / 2 + pan.x - (zoom * layout.width) / 2
      const y = layout.stage.height / 2 + pan.y + zoom * (first * layout.slot - position.current)
      if (column.current) column.current.style.transform = `translate(${x}px, ${y}px) scale(${zoom})`
      const range = getPagesInView(position.current, layout, state)
      setRange((known) => (known[0] === range[0] && known[1] === range[1] ? known : range))
    }
    const follow = (state: PreviewState, last: PreviewState) => {
      if (state.pan === last.pan && state.zoom === last.zoom) return
      // Fitting the page again stays where the reader is.
      if (state.pan.x === 0 && state.pan.y === 0) position.current -= last.pan.y / last.zoom
      draw()
    }
    const scroll = (event: WheelEvent) => {
      if (event.ctrlKey || event.metaKey) return
      event.preventDefault()
      event.stopPropagation()
      const state = previewStore.getState()
      position.current = limitPosition(position.current + event.deltaY / state.zoom, layout, state)
      if (event.deltaX) previewStore.setState({ pan: { ...state.pan, x: state.pan.x - event.deltaX } })
      draw()
    }
    draw()
    const surface = column.current
    surface?.addEventListener('wheel', scroll, { passive: false })
    const unsubscribe = previewStore.subscribe(follow)
    return () => {
      surface?.removeEventListener('wheel', scroll)
      unsubscribe()
    }
  }, [column, layout, first])

  const zoom = useStore(previewStore, (state) => state.zoom)
  useEffect(() => {
    const timer = setTimeout(setSharpZoom, REST_DURATION, zoom)
    return () => clearTimeout(timer)
  }, [zoom])
  return { first, last, sharpZoom }
}
