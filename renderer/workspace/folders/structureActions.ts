import { animateViewport, canvasCamera } from '../../canvas/camera/viewportMotion'
import { canvasDocument, selectElements, selectSingle } from '../../canvas/document/canvasDocument'
import { expandStack, readVersionStacks } from '../../canvas/document/versionStacks'
import { workspaceStore } from '../workspaceStore'

/** Pixels above and below the band into which a chosen element is brought. */
const BAND_SPACE = 40
const MIN_BAND_HEIGHT = 240
const TRAVEL_DURATION = 220

/** Chooses an element on the board, which has to be in sight then. */
export function selectElementFromStructure(elementId: string): void {
  if (workspaceStore.getState().hiddenElementIds.has(elementId)) toggleElementsVisibility([elementId], true)
  const stack = readVersionStacks().layout.stackByElementId.get(elementId)
  if (stack) expandStack(stack.id)
  selectSingle(elementId)
  focusElementVertically(elementId)
}

/** Puts elements away, or brings them back. They stay in the sidebar. */
export function toggleElementsVisibility(elementIds: readonly string[], isVisible: boolean): void {
  const hiddenElementIds = new Set(workspaceStore.getState().hiddenElementIds)
  for (const id of elementIds) {
    if (isVisible) hiddenElementIds.delete(id)
    else hiddenElementIds.add(id)
  }
  workspaceStore.setState({ hiddenElementIds })
  const [selectedId] = canvasDocument.getState().selectedIds
  if (selectedId !== undefined && hiddenElementIds.has(selectedId)) selectElements([])
}

/** Moves the board up or down as far as it takes to show the element. */
function focusElementVertically(elementId: string): void {
  const element = canvasDocument.getState().elements.find(({ id }) => id === elementId)
  if (!element) return
  const bandEnd = BAND_SPACE + Math.max(MIN_BAND_HEIGHT, canvasCamera.getState().size.height - 2 * BAND_SPACE)
  animateViewport((camera) => {
    const top = element.y * camera.scale + camera.y
    const bottom = top + element.height * camera.scale
    if (top < BAND_SPACE) return { ...camera, y: camera.y + BAND_SPACE - top }
    return bottom > bandEnd ? { ...camera, y: camera.y + bandEnd - bottom } : camera
  }, TRAVEL_DURATION)
}
