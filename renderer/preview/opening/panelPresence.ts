import { type FocusEvent, type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { giveFocusBack } from '../../shell/kit/useDialogFocus'
import { readStyleTime } from '../../shell/theme/readStyleTime'
import { FILE_ITEM_ATTRIBUTE } from '../PreviewOpenOrigin'
import { previewStore } from '../previewStore'
import { MOVE_DURATION } from './flight'

/** Tells the host once for each close that all but a flying picture has gone. */
export function useChromeHidden(isOpen: boolean, onChromeHidden: (() => void) | undefined): () => void {
  const isTold = useRef(false)
  const tell = () => {
    if (isTold.current) return
    isTold.current = true
    onChromeHidden?.()
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: the time begins with the close.
  useEffect(() => {
    if (isOpen) return
    const timer = setTimeout(tell, readStyleTime('--time-travel'))
    return () => clearTimeout(timer)
  }, [isOpen])
  return tell
}

/** Takes the focus, and gives it to the item of the file that was shown last. */
export function useFocus(
  panel: RefObject<HTMLElement | null>,
  elementId: string,
  isOpen: boolean,
  mounted: boolean,
): void {
  useLayoutEffect(() => {
    if (isOpen && mounted) panel.current?.focus({ preventScroll: true })
  }, [isOpen, mounted, panel])
  useEffect(() => {
    if (isOpen || !mounted) return
    const item = document.querySelector(`[${FILE_ITEM_ATTRIBUTE}="${CSS.escape(elementId)}"]`)
    const giveBack = () => giveFocusBack(panel.current, item)
    // The items can take it once they are drawn again. On a busy machine, the preview has gone before that.
    const frame = requestAnimationFrame(giveBack)
    return () => {
      cancelAnimationFrame(frame)
      giveBack()
    }
  }, [isOpen, mounted, elementId, panel])
}

/**
 * A control that goes away with the focus, as another file brings other tools, hands it on to what has its place now.
 * The panel takes the handler, which follows the focus.
 */
export function useFocusHandedOn(panel: RefObject<HTMLElement | null>, isOpen: boolean) {
  const findSuccessor = useRef<() => HTMLElement | null>(() => null)
  useLayoutEffect(() => {
    const now = document.activeElement
    const isLost = now === document.body || now?.closest('[inert]')
    if (isOpen && isLost) (findSuccessor.current() ?? panel.current)?.focus({ preventScroll: true })
  })
  return ({ target }: FocusEvent<HTMLElement>) => {
    const bar = target.closest('header, footer')
    const listControls = () => [...(bar?.querySelectorAll<HTMLElement>('button') ?? [])]
    const place = listControls().indexOf(target)
    findSuccessor.current = () => {
      const left = listControls().filter((control) => !control.matches(':disabled, [inert] *'))
      return left[place] ?? left.at(-1) ?? null
    }
  }
}

/** Says when nothing beneath the preview can be seen any more. */
export function useCoveredWindow(visible: boolean): void {
  useLayoutEffect(() => {
    if (!visible) return
    const timer = setTimeout(() => previewStore.setState({ coversWindow: true }), MOVE_DURATION)
    return () => {
      clearTimeout(timer)
      previewStore.setState({ coversWindow: false })
    }
  }, [visible])
}
