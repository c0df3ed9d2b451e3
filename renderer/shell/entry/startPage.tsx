import '../theme/page.css'
import type { ReactNode } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { desktopApi } from '../desktopApi'
import { TextFieldMenu } from '../kit/TextFieldMenu'
import { ApplicationLanguageSync } from '../language/ApplicationLanguageSync'
import { ApplicationThemeSync } from '../theme/ApplicationThemeSync'
import { initializeApplicationTheme } from '../theme/appTheme'
import { followWindowState } from '../windowStore'
import { readWindowView, type WindowView } from './windowView'

declare global {
  /** Kept, so that this file may run again in the same page. */
  var briskLoomRoot: Root | undefined
}

initializeApplicationTheme()
followWindowState()
globalThis.briskLoomRoot ??= createRoot(document.getElementById('root') as HTMLElement)

const view = readWindowView(new URLSearchParams(location.search))
const marks = document.documentElement.dataset
desktopApi.getAppStatus().then(
  ({ platform }) => {
    marks.platform = platform
  },
  () => {},
)
if (view.name === 'main') delete marks.rendererView
else marks.rendererView = view.name

const [content] = await Promise.all([loadView(view), loadFonts()])
globalThis.briskLoomRoot.render(
  <>
    <ApplicationThemeSync />
    <ApplicationLanguageSync />
    <TextFieldMenu />
    {content}
  </>,
)

/** Each window loads the code of its own view only. */
async function loadView(view: WindowView): Promise<ReactNode> {
  switch (view.name) {
    case 'settings': {
      const { SettingsWindowApp } = await import('../settings/SettingsWindowApp')
      return <SettingsWindowApp initialTab={view.initialTab} />
    }
    case 'main': {
      const { App } = await import('../../home/App')
      return <App />
    }
    case 'canvas-test':
    case 'revogrid-test': {
      // One file for both: with more ways into them, the parts of the main window would come in many small files.
      const { DeveloperApp } = await import('../../home/developerView/DeveloperApp')
      return <DeveloperApp {...view} />
    }
    case 'preview': {
      const { PreviewWindowApp } = await import('../../preview/window/PreviewWindowApp')
      return <PreviewWindowApp {...view} />
    }
    case 'image-editor': {
      const { ImageEditorWindowApp } = await import('../../imageeditor/ImageEditorWindowApp')
      return <ImageEditorWindowApp {...view} />
    }
  }
}

/** Text that changes its face after it is shown would flicker. */
async function loadFonts(): Promise<void> {
  await Promise.allSettled(
    ['13px Inter', '600 13px "Inter Display"'].map((font) => document.fonts.load(font)),
  )
}
