import { type RefObject, useEffect, useLayoutEffect } from 'react'
import { useKeyLayer } from '../../shell/kit/keyLayers'
import { focusPreview } from './focusPreview'

/** As much as the browser itself leaves in sight. */
const PAGE_SHARE = 0.875

/**
 * Lets the reader of a long document begin at once: it takes the focus when it is there, and its page keys work also
 * while a button has the focus.
 */
export function useReading(view: RefObject<HTMLElement | null>, isShown: boolean): void {
  useEffect(() => {
    const now = document.activeElement
    if (isShown && (now === document.body || now?.matches('[role=dialog]'))) {
      view.current?.focus({ preventScroll: true })
    }
  }, [view, isShown])
  useLayoutEffect(() => {
    const document = view.current
    if (!document) return
    // With the control key, the preview zooms.
    const turn = (event: WheelEvent) => event.ctrlKey || event.metaKey || event.stopPropagation()
    document.addEventListener('wheel', turn, { passive: true })
    return () => {
      document.removeEventListener('wheel', turn)
      // The next file's keys are heard by the preview itself.
      if (document === document.ownerDocument.activeElement) {
        focusPreview(document)
      }
    }
  }, [view])
  const scrollTo = (find: (view: HTMLElement) => number) => () =>
    view.current?.scrollTo({ top: find(view.current) })
  useKeyLayer(isShown, {
    ignores: scrollsItself,
    last: {
      pagedown: scrollTo(({ scrollTop, clientHeight }) => scrollTop + PAGE_SHARE * clientHeight),
      pageup: scrollTo(({ scrollTop, clientHeight }) => scrollTop - PAGE_SHARE * clientHeight),
      home: scrollTo(() => 0),
      end: scrollTo(({ scrollHeight }) => scrollHeight),
    },
  })
}

function scrollsItself(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest('aside, [role=slider], [role=document]') !== null
}
