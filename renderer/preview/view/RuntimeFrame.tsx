import type { ReactNode } from 'react'
import { joinClasses } from '../../shell/kit/joinClasses'
import './RuntimeFrame.css'

/** Fills the stage, and fades its content in once that is ready. */
export function RuntimeFrame({
  visible,
  children,
}: {
  readonly visible: boolean
  readonly children: ReactNode
}) {
  return <div className={joinClasses('runtime-frame preview-fading', visible && 'is-shown')}>{children}</div>
}
