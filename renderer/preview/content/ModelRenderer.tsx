import { CellContent } from './CellContent'
import type { ContentRendererProps } from './ContentRendererProps'

/** A 3D model, which the pointer turns and the wheel brings closer. */
export function ModelRenderer(props: ContentRendererProps) {
  return <CellContent {...props} program="showModel" isImmersive />
}
