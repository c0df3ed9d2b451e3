import type { ComponentType } from 'react'
import type { ImageSize } from '../../canvascore/media/pictureCaches'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import type { Flight } from '../opening/flight'

/** What a renderer of one kind of file is given. It is mounted anew for other content, so it never has to start over. */
export interface ContentRendererProps {
  readonly element: CanvasImageElement
  /** Name of the file, for assistive technology. */
  readonly name: string
  /** Address to load: hand it to `loadableAddress`. Empty when there is none. */
  readonly src: string
  /** Shown in place of `src` after `onUseFallback`; empty when there is no second try. */
  readonly fallbackSrc: string
  /** The same picture with all its pixels, which takes the place of `src` when it is there; empty when `src` has them. */
  readonly sharpSrc: string
  /** The content is ready and may be seen: until then it has to be transparent. */
  readonly isShown: boolean
  /** A picture comes from its thumbnail when the preview opens, and goes back when it closes. */
  readonly flight: Flight | undefined
  /** The content is there. May be called again. */
  onReady(): void
  /** The content can't be shown: the failure text of its kind takes its place. */
  onError(): void
  /** The source failed: `fallbackSrc` comes as `src`. */
  onUseFallback(): void
  /** Tells the pixels of what was loaded from `src` or `sharpSrc`. */
  onSize(size: ImageSize, address: string): void
}

export type ContentRenderer = ComponentType<ContentRendererProps>
