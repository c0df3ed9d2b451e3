/** Gives the preview itself the keyboard, and so ends what is written in a field of it. */
export function focusPreview(within: Element | null): void {
  within?.closest<HTMLElement>('[role=dialog]')?.focus({ preventScroll: true })
}
