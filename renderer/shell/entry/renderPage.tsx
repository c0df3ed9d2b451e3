import type { ReactNode } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { desktopApi } from '../desktopApi'
import { joinMouseMoves } from '../kit/joinMouseMoves'
import { markOwnDrags } from '../kit/ownDrags'
import { TextFieldMenu } from '../kit/TextFieldMenu'
import { ApplicationLanguageSync } from '../language/ApplicationLanguageSync'
import { ApplicationThemeSync } from '../theme/ApplicationThemeSync'
import { initializeApplicationTheme } from '../theme/appTheme'
import { followWindowState } from '../windowStore'
import { keepPageSize } from './keepPageSize'
import type { WindowView } from './windowView'

declare global {
  /** Kept, so that the page may be rendered again. */
  var briskLoomRoot: Root | undefined
}

/** Marks the document for the style sheets and shows the view in it. */
export function renderPage(view: WindowView, content: ReactNode): void {
  joinMouseMoves()
  initializeApplicationTheme()
  followWindowState()
  keepPageSize()
  markOwnDrags()
  const marks = document.documentElement.dataset
  desktopApi.getAppStatus().then(
    ({ platform }) => {
      marks.platform = platform
    },
    () => {},
  )
  if (view.name === 'main') delete marks.rendererView
  else marks.rendererView = view.name

  globalThis.briskLoomRoot ??= createRoot(document.getElementById('root') as HTMLElement)
  globalThis.briskLoomRoot.render(
    <>
      <ApplicationThemeSync />
      <ApplicationLanguageSync />
      <TextFieldMenu />
      {content}
    </>,
  )
}
