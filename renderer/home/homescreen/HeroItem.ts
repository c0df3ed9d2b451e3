/** One card of the home screen: a space, or a sample of what a space will be. */
export interface HeroCarouselItem {
  readonly id: string
  readonly title: string
  readonly subtitle?: string
  readonly image?: string
  /** Width by height of the picture. */
  readonly aspectRatio?: number
  readonly ariaLabel: string
  /** The pointer or the focus has reached the card, so it may be opened soon. */
  readonly onPrefetch?: () => void
  readonly onActivate?: () => void
  readonly onDelete?: () => void
}
