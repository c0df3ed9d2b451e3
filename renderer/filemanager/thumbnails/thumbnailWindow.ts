import { thumbnailPool } from './ThumbnailPool'

export interface ThumbnailWindowItem {
  readonly source: string
  /** The smaller it is, the nearer to the view: nearer pictures load first. */
  readonly distance: number
}

/** What one collection shows, and what comes next as it scrolls. */
export interface FileManagerThumbnailWindow {
  readonly visible: readonly ThumbnailWindowItem[]
  readonly ahead: readonly ThumbnailWindowItem[]
}

/** The windows of all collections in one scroller, by their owners. The pool sees them as a single view. */
interface SharedThumbnailViewport {
  readonly windows: Map<object, FileManagerThumbnailWindow>
  isScheduled: boolean
}

const sharedViewports = new WeakMap<HTMLElement, SharedThumbnailViewport>()

export function setFileManagerThumbnailWindow(
  root: HTMLElement,
  owner: object,
  window: FileManagerThumbnailWindow,
): void {
  let shared = sharedViewports.get(root)
  if (!shared) {
    shared = { windows: new Map(), isScheduled: false }
    sharedViewports.set(root, shared)
  }
  shared.windows.set(owner, window)
  scheduleThumbnailViewport(shared)
}

export function clearFileManagerThumbnailWindow(root: HTMLElement, owner: object): void {
  const shared = sharedViewports.get(root)
  if (!shared?.windows.delete(owner)) return
  if (shared.windows.size > 0) {
    scheduleThumbnailViewport(shared)
  } else {
    thumbnailPool.clearViewport(shared)
    sharedViewports.delete(root)
  }
}

/** Collections move together, so the pool hears of them once. */
function scheduleThumbnailViewport(shared: SharedThumbnailViewport): void {
  if (shared.isScheduled) return
  shared.isScheduled = true
  queueMicrotask(() => {
    shared.isScheduled = false
    const windows = [...shared.windows.values()]
    if (windows.length === 0) return
    const visible = windows.flatMap((window) => window.visible)
    const ahead = windows.flatMap((window) => window.ahead)
    thumbnailPool.setViewport(shared, listNearestFirst(visible), listNearestFirst(ahead))
  })
}

function listNearestFirst(items: ThumbnailWindowItem[]): string[] {
  return items.sort((one, other) => one.distance - other.distance).map(({ source }) => source)
}
