/** Where a collection stands, in pixels of its whole content. */
export interface FileManagerScrollState {
  readonly scrollTop: number
  readonly scrollHeight: number
  readonly clientHeight: number
}

export interface FileManagerScrollApi {
  scrollTo(top: number): void
}

/**
 * The collection on screen and its position, for the scrollbar and the way back to the top. Both write straight to
 * the page, so that scrolling renders nothing but files.
 */
class ScrollSource {
  private state: FileManagerScrollState | null = null
  private api: FileManagerScrollApi | null = null
  private readonly listeners = new Set<() => void>()

  read(): FileManagerScrollState | null {
    return this.state
  }

  /** A collection takes the place of the one before; the function that comes back gives it up. */
  connect(api: FileManagerScrollApi): () => void {
    this.api = api
    return () => {
      if (this.api !== api) return
      this.api = null
      this.report(null)
    }
  }

  report(state: FileManagerScrollState | null): void {
    this.state = state
    for (const listener of this.listeners) listener()
  }

  scrollTo(top: number): void {
    this.api?.scrollTo(top)
  }

  subscribe(listener: () => void): () => void {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }
}

export const scrollSource = new ScrollSource()
