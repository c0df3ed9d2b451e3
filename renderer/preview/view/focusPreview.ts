/** Gives the preview itself the keyboard, and so ends what is written in a field of it. In a cell, its page stands for that. */
export function focusPreview(within: Element | null): void {
  within?.closest<HTMLElement>('[role=dialog], .content-cell')?.focus({ preventScroll: true })
}
