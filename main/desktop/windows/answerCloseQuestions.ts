import type { BrowserSession } from '../browser/BrowserProcess'

export interface CloseAnswers {
  /** The window is to close. It stays open until somebody closes it for good. */
  readonly askToClose: () => void
  /** The page wants to go to another address. Answers whether it may. */
  readonly mayLeave: (address: string) => boolean
}

/** A navigation counts as the reason of a question that comes this soon after it. */
const REASON_MILLISECONDS = 1000

/**
 * Every page makes the engine ask before it goes. The question is the same when the user closes the window and
 * when the page goes elsewhere; only the navigation that is announced just before tells one from the other.
 */
export function answerCloseQuestions(page: BrowserSession, mainFrame: string, answers: CloseAnswers): void {
  const none = { address: '', time: Number.NEGATIVE_INFINITY }
  let navigation = none

  const remember = ({ frameId, url, disposition }: Navigation) => {
    const staysHere = disposition !== undefined && disposition !== 'currentTab'
    if (frameId === mainFrame && !staysHere) navigation = { address: url, time: performance.now() }
  }
  page.on('Page.frameRequestedNavigation', remember)
  page.on('Page.frameStartedNavigating', remember)
  page.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id === mainFrame) navigation = none
  })
  page.on('Page.javascriptDialogOpening', ({ type }) => {
    if (type !== 'beforeunload') return
    const isLeaving = performance.now() - navigation.time < REASON_MILLISECONDS
    const accept = isLeaving && answers.mayLeave(navigation.address)
    navigation = none
    // It fails only when the page is gone, and the question with it.
    void page.send('Page.handleJavaScriptDialog', { accept }).catch(() => {})
    if (!isLeaving) answers.askToClose()
  })
}

interface Navigation {
  readonly frameId: string
  readonly url: string
  readonly disposition?: string
}
