import { fitViewport } from '../../canvas/camera/organizedLayout'
import { animateViewport } from '../../canvas/camera/viewportMotion'
import { selectSingle } from '../../canvas/document/canvasDocument'
import { expandStack } from '../../canvas/document/versionStacks'
import type { CanvasElement } from '../../canvascore/model/canvasElement'
import { readBoardArea } from '../arranging/showView'
import { workspaceStore } from '../workspaceStore'

/** Long enough for the pointer to get from the pile to its members. */
const CLOSE_DELAY = 160
const FOCUS_DURATION = 300

let closing: ReturnType<typeof setTimeout> | undefined

export function openStackPreview(stackPreviewId: string): void {
  clearTimeout(closing)
  workspaceStore.setState({ stackPreviewId })
}

export function scheduleStackPreviewClose(): void {
  clearTimeout(closing)
  closing = setTimeout(() => workspaceStore.setState({ stackPreviewId: null }), CLOSE_DELAY)
}

/** Unfolds a pile and shows one of its members. */
export function revealMember(stackId: string, member: CanvasElement): void {
  unfoldStack(stackId)
  selectSingle(member.id)
  const viewport = fitViewport([member], readBoardArea())
  if (viewport) animateViewport(viewport, FOCUS_DURATION)
}

export function unfoldStack(stackId: string): void {
  workspaceStore.setState({ stackPreviewId: null })
  expandStack(stackId)
}
