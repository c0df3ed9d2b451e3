import type { PointerEvent as ReactPointerEvent } from 'react'
import { limitSidebarWidth, writeSidebarOpen } from '../../canvascore/sidebar/sidebarMemory'
import { fileManagerStore } from '../fileManagerStore'

/** Long enough for the files to be painted once in their old place, from which they then slide. */
const SLIDE_DELAY = 32

let slide: ReturnType<typeof setTimeout> | undefined

export function toggleSidebar(): void {
  clearTimeout(slide)
  const { sidebarOpen, sidebarWidth } = fileManagerStore.getState()
  fileManagerStore.setState({
    sidebarOpen: !sidebarOpen,
    sidebarContentOffset: sidebarOpen ? sidebarWidth : -sidebarWidth,
  })
  writeSidebarOpen(!sidebarOpen)
  slide = setTimeout(() => fileManagerStore.setState({ sidebarContentOffset: 0 }), SLIDE_DELAY)
}

/** From a press on the sidebar's edge, the edge follows the pointer until it is let go. */
export function startSidebarResize(press: ReactPointerEvent<HTMLElement>): void {
  press.preventDefault()
  press.currentTarget.setPointerCapture(press.pointerId)
  fileManagerStore.setState({ sidebarResizing: true })
  const resizing = new AbortController()
  const { signal } = resizing
  const move = ({ clientX }: PointerEvent) => {
    fileManagerStore.setState({ sidebarWidth: limitSidebarWidth(clientX) })
  }
  const end = () => {
    resizing.abort()
    fileManagerStore.setState({ sidebarResizing: false })
  }
  window.addEventListener('pointermove', move, { signal })
  window.addEventListener('pointerup', end, { signal })
  window.addEventListener('pointercancel', end, { signal })
}
