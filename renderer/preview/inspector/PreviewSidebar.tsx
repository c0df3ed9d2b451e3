import type { PreviewSidebarProps } from './PreviewSidebarProps'

/** The panel beside the shown file: what it is, and its versions. */
export function PreviewSidebar({ open }: PreviewSidebarProps) {
  return <aside hidden={!open} />
}
