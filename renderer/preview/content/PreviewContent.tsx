import { useEffect } from 'react'
import type { ContentRenderer, ContentRendererProps } from './ContentRendererProps'
import type { PreviewContentKind } from './previewStrategy'

/** Who draws which kind of file. */
const CONTENT_RENDERERS: Readonly<Record<PreviewContentKind, ContentRenderer>> = {
  image: NoRenderer,
  video: NoRenderer,
  audio: NoRenderer,
  pdf: NoRenderer,
  text: NoRenderer,
  model: NoRenderer,
  spine: NoRenderer,
  dragonbones: NoRenderer,
}

export function PreviewContent({
  kind,
  ...props
}: ContentRendererProps & { readonly kind: PreviewContentKind }) {
  const Renderer = CONTENT_RENDERERS[kind]
  return <Renderer {...props} />
}

/** For kinds that have no renderer: their failure text shows. */
function NoRenderer({ onError }: ContentRendererProps) {
  useEffect(onError, [onError])
  return null
}
