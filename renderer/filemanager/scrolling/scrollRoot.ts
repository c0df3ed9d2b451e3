import { flushSync } from 'react-dom'
import { recordScrollVelocity, type ScrollVelocity } from './visibleRange'
import { attachFileManagerWheelScroll } from './wheelMotion'

/**
 * Looks at the new position of its scroller. What has to be drawn for it comes back as a function, so that all
 * collections are drawn together.
 */
export type FileManagerScrollSubscriber = (fromScroll: boolean) => (() => void) | undefined

interface ScrollRecord {
  readonly subscribers: ReadonlySet<FileManagerScrollSubscriber>
  velocity?: ScrollVelocity
}

const scrollRecords = new WeakMap<HTMLElement, ScrollRecord>()

/** Tells a collection of every scroll of the root that it lies in. */
export const subscribeFileManagerScroll = shareOnRoot<FileManagerScrollSubscriber>((root, subscribers) => {
  scrollRecords.set(root, { subscribers })
  root.addEventListener('scroll', handleFileManagerVirtualScroll, { passive: true })
  return () => {
    root.removeEventListener('scroll', handleFileManagerVirtualScroll)
    scrollRecords.delete(root)
  }
})

/** Tells a collection, once a frame at most, that the content of its root has another size. */
export const subscribeFileManagerGeometry = shareOnRoot<() => void>((root, subscribers) => {
  let frame = 0
  const resizes = new ResizeObserver(() => {
    frame ||= requestAnimationFrame(() => {
      frame = 0
      for (const update of subscribers) update()
    })
  })
  if (root.firstElementChild) resizes.observe(root.firstElementChild)
  return () => {
    resizes.disconnect()
    cancelAnimationFrame(frame)
  }
})

const shareWheel = shareOnRoot<object>((root) => {
  const wheel = attachFileManagerWheelScroll(root, {
    getMetrics: () => root,
    scrollTo: (top) => setFileManagerScrollTop(root, top),
    cancelOnExternalScroll: true,
  })
  return wheel.dispose
})

/** Lets the wheel glide through a root, for as long as any of its collections wants it. */
export function subscribeFileManagerWheel(root: HTMLElement): () => void {
  return shareWheel(root, {})
}

/** Moves a root and draws what comes into view, before the browser can paint a place without files. */
export function setFileManagerScrollTop(root: HTMLElement, top: number): void {
  root.scrollTop = top
  drawScrolled(root)
}

/** How fast a root scrolls, for the range to draw. */
export function readScrollVelocity(root: HTMLElement): Pick<ScrollVelocity, 'velocity' | 'direction'> {
  return scrollRecords.get(root)?.velocity ?? { velocity: 0, direction: 0 }
}

function handleFileManagerVirtualScroll({ currentTarget }: Event): void {
  drawScrolled(currentTarget as HTMLElement)
}

function drawScrolled(root: HTMLElement): void {
  const record = scrollRecords.get(root)
  if (!record) return
  record.velocity = recordScrollVelocity(root.scrollTop, performance.now(), record.velocity)
  const commits = [...record.subscribers].flatMap((update) => update(true) ?? [])
  if (commits.length === 0) return
  flushSync(() => {
    for (const commit of commits) commit()
  })
}

/** Makes something that all members on a root share: the first to come begins it, the last to leave ends it. */
function shareOnRoot<Member>(begin: (root: HTMLElement, members: ReadonlySet<Member>) => () => void) {
  const shares = new WeakMap<HTMLElement, { readonly members: Set<Member>; end(): void }>()
  return (root: HTMLElement, member: Member): (() => void) => {
    let share = shares.get(root)
    if (!share) {
      const members = new Set<Member>()
      share = { members, end: begin(root, members) }
      shares.set(root, share)
    }
    const { members, end } = share
    members.add(member)
    return () => {
      if (!members.delete(member) || members.size > 0) return
      shares.delete(root)
      end()
    }
  }
}
