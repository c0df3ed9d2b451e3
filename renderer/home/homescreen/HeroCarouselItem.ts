/** The card of a space on the home screen. */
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

/** Shows those who have no space what one will be; there is nothing to open. */
export type SampleCard = Pick<HeroCarouselItem, 'id' | 'title' | 'image'>
