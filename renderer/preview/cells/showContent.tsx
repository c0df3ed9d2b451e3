import '../../shell/theme/page.css'
import '../PreviewPanel.css'
import './showContent.css'
import { type ComponentType, useState } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import type { CellHost } from '../../shell/cells/CellHost'
import { passEvents } from '../../shell/cells/passedEvents'
import { initializeApplicationTheme } from '../../shell/theme/appTheme'
import { previewStore } from '../previewStore'
import { readChosenText } from '../view/readChosenText'
import { setStage, zoomByWheel } from '../view/zoomAndPan'
import type { CellContentKind, FromContent, ShowContentInput, ToContent } from './contentMessages'
import { shareView } from './sharedView'

/** What a renderer in a cell is given. It stays when the file is read again. */
export interface CellRendererProps extends Pick<ShowContentInput, 'element' | 'name' | 'src'> {
  readonly isShown: boolean
  onReady(): void
  onError(): void
}

/** PDF files have a page of their own, and come by `showPdf`. */
type Content = Exclude<CellContentKind, 'pdf'>

const renderers: Readonly<Record<Content, () => Promise<ComponentType<CellRendererProps>>>> = {
  text: async () => (await import('./TextDocument')).TextDocument,
  model: async () => (await import('./ModelView')).ModelView,
  figure: async () => (await import('./FigurePlayer')).FigurePlayer,
}

let root: Root | undefined
let isImmersive = false

/** Runs in a cell that is seen. Answers when the content is there; a later call shows the same file anew. */
export async function showContent(
  input: ShowContentInput & { readonly content: Content },
  host: CellHost,
): Promise<void> {
  await showBy(await renderers[input.content](), input, host)
}

export async function showBy(
  Renderer: ComponentType<CellRendererProps>,
  input: ShowContentInput,
  host: CellHost,
): Promise<void> {
  isImmersive = input.isImmersive
  root ??= start(input, host)
  await new Promise<void>((resolve, reject) => {
    const fail = () => reject(new Error('The content cannot be shown.'))
    root?.render(<Shown Renderer={Renderer} input={input} onReady={resolve} onError={fail} />)
  })
}

interface ShownProps extends Pick<CellRendererProps, 'onReady' | 'onError'> {
  readonly Renderer: ComponentType<CellRendererProps>
  readonly input: ShowContentInput
}

function Shown({ Renderer, input, onReady, onError }: ShownProps) {
  const [isShown, setShown] = useState(false)
  const { element, name, src } = input
  const show = () => {
    setShown(true)
    onReady()
  }
  return <Renderer {...{ element, name, src, isShown, onError }} onReady={show} />
}

function start({ view }: ShowContentInput, host: CellHost): Root {
  const tell = (message: FromContent) => host.send(message)
  const shared = shareView((view) => tell({ view }))
  shared.hear(view)
  host.onMessage = (message) => {
    const heard = message as ToContent
    if ('view' in heard) shared.hear(heard.view)
    else document.body.dispatchEvent(new KeyboardEvent('keydown', { key: heard.key, bubbles: true }))
  }
  passEvents((event) => tell({ event }))
  // The page has the menu that copies, and opens it next.
  addEventListener('blur', () => previewStore.setState({ chosenText: readChosenText() }))

  initializeApplicationTheme()
  document.documentElement.dataset.rendererView = 'preview'
  const place = document.createElement('div')
  place.id = 'root'
  place.className = 'content-cell'
  place.tabIndex = -1
  document.body.append(place)
  setStage(place)
  // Only a listener that isn't passive can keep the engine from zooming the page itself.
  const turn = (event: WheelEvent) => {
    if (!isImmersive || event.ctrlKey || event.metaKey) event.preventDefault()
    if (!isImmersive) zoomByWheel(event)
  }
  addEventListener('wheel', turn, { passive: false })
  return createRoot(place)
}
