import type { ReactNode } from 'react'
import { GlassSurface } from '../../shell/kit/GlassSurface'
import './ToolbarStrip.css'

/** The frame of the toolbar at the window's top right corner. */
export function ToolbarStrip({ children }: { readonly children: ReactNode }) {
  return (
    <GlassSurface className="toolbar-strip" shape="capsule">
      {children}
    </GlassSurface>
  )
}
