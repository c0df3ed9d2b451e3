import { useLayoutEffect, useState } from 'react'
import { readStyleTime } from '../theme/readStyleTime'
import { useLatest } from './useLatest'

/**
 * Keeps something in the page while it fades out. `mounted`: it is in the page; `visible`: it has its open look.
 * `onGone` hears when it has left.
 * The exit takes as long as the styles say by this name, or so many milliseconds.
 */
export function usePresence(
  open: boolean,
  exitDuration: '--time-appear' | '--time-travel' | number,
  onGone?: () => void,
) {
  const [mounted, setMounted] = useState(false)
  const [visible, setVisible] = useState(false)
  const latestOnGone = useLatest(onGone)

  useLayoutEffect(() => {
    if (!open) return
    setMounted(true)
    setVisible(false)
    // The hidden state has to be painted once, else there is nothing to move from.
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => setVisible(true))
    })
    return () => cancelAnimationFrame(frame)
  }, [open])

  useLayoutEffect(() => {
    if (open || !mounted) return
    setVisible(false)
    const timer = setTimeout(
      () => {
        setMounted(false)
        latestOnGone.current?.()
      },
      typeof exitDuration === 'number' ? exitDuration : readStyleTime(exitDuration),
    )
    return () => clearTimeout(timer)
  }, [open, mounted, exitDuration, latestOnGone])

  return { mounted, visible: open && visible }
}
