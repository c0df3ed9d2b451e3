import type { BrowserSession } from '../browser/BrowserProcess'

export interface CloseAnswers {
  /** The window is to close. It stays open until somebody closes it for good. */
  readonly askToClose: () => void
  /** The page wants to go to another address. Answers whether it may. */
  readonly mayLeave: (address: string) => boolean
}

/** A navigation counts as the reason of a question that comes this soon after the page could have asked it. */
const REASON_MILLISECONDS = 1000

/**
 * Every page makes the engine ask before it goes. The question is the same when the user closes the window and
 * when the page goes elsewhere; only the navigation that is announced just before tells one from the other.
 */
export function answerCloseQuestions(page: BrowserSession, mainFrame: string, answers: CloseAnswers): void {
  let navigation: { readonly address: string } | null = null

  const remember = ({ frameId, url, disposition }: Navigation) => {
    const staysHere = disposition !== undefined && disposition !== 'currentTab'
    if (frameId !== mainFrame || staysHere) return
    const announced = { address: url }
    navigation = announced
    const forget = () => {
      if (navigation === announced) navigation = null
    }
    const startLimit = () => setTimeout(forget, REASON_MILLISECONDS).unref()
    // A busy page asks late, however long its navigation has been waiting.
    page.send('Runtime.evaluate', { expression: '0' }).then(startLimit, startLimit)
  }
  page.on('Page.frameRequestedNavigation', remember)
  page.on('Page.frameStartedNavigating', remember)
  page.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id === mainFrame) navigation = null
  })
  page.on('Page.javascriptDialogOpening', ({ type }) => {
    if (type !== 'beforeunload') return
    const reason = navigation
    navigation = null
    const accept = reason !== null && answers.mayLeave(reason.address)
    const answered = page.send('Page.handleJavaScriptDialog', { accept })
    // When a frame changes its process meanwhile, the engine takes the question back, and the page stays.
    const goAgain = () => accept && page.send('Page.navigate', { url: reason.address })
    // That fails only when the page is gone.
    answered.catch(goAgain).catch(() => {})
    if (!reason) answers.askToClose()
  })
}

interface Navigation {
  readonly frameId: string
  readonly url: string
  readonly disposition?: string
}
