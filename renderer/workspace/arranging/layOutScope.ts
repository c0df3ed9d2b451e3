import type { CanvasArea } from '../../canvas/camera/organizedLayout'
import { canvasCamera } from '../../canvas/camera/viewportMotion'
import { type CanvasDocument, canvasDocument } from '../../canvas/document/canvasDocument'
import { arrangeImages } from '../../canvas/project/layOutImages'
import { readRecordedRatio } from '../../canvascore/layout/aspectRatio'
import type { Box } from '../../canvascore/layout/bounds'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { prepareSortedEntries } from '../../canvascore/organize/sortedEntries'
import { isElementInFolderScope } from '../folders/folderScope'
import { workspaceStore } from '../workspaceStore'

/** Below this, nobody sees a difference. */
const SAME_RATIO = 0.001

type Scope = Pick<CanvasDocument, 'files' | 'removedIds'> & { readonly path: string | null }

let known: Scope & { readonly images: readonly CanvasImageElement[] } = {
  files: new Map(),
  removedIds: new Set(),
  path: null,
  images: [],
}

/** Width by height of pictures whose files don't tell it, by element id. */
const measuredRatios = new Map<string, number>()
let measuredProjectId: string | null = null

/** Remembers the shape of a picture that has been loaded, and tells whether layouts need it. */
export function measureImage(elementId: string, ratio: number): boolean {
  const { projectId } = workspaceStore.getState()
  if (measuredProjectId !== projectId) measuredRatios.clear()
  measuredProjectId = projectId
  const file = canvasDocument.getState().files.get(elementId)
  const isNews = Math.abs((measuredRatios.get(elementId) ?? 0) - ratio) >= SAME_RATIO
  if (!file || readRecordedRatio(file) > 0 || !Number.isFinite(ratio) || ratio <= 0 || !isNews) return false
  measuredRatios.set(elementId, ratio)
  return true
}

/** The images that layouts move: those on the board of the open folder, or of the whole space. */
export function readScopedImages(): readonly CanvasImageElement[] {
  const { files, removedIds } = canvasDocument.getState()
  const { activeFolderPath: path } = workspaceStore.getState()
  // The same list again keeps its order, which takes long to find.
  if (known.files !== files || known.removedIds !== removedIds || known.path !== path) {
    const images = [...files.values()].filter(
      (image) => !removedIds.has(image.id) && isElementInFolderScope(image, path),
    )
    known = { files, removedIds, path, images }
  }
  return known.images
}

/** The room that is left to the board. */
export function readBoardArea(): CanvasArea {
  const { sidebarOpen, sidebarWidth } = workspaceStore.getState()
  return { ...canvasCamera.getState().size, sidebarWidth: sidebarOpen ? sidebarWidth : 0 }
}

/**
 * Where the scope's images stand by its arrangement, in the present room and scale. Nothing when another folder, space
 * or arrangement has been asked for while a long list was being sorted.
 */
export async function layOutScope(): Promise<ReadonlyMap<string, Box> | undefined> {
  const { arrangement, activeFolderPath: scopePath } = workspaceStore.getState()
  await prepareSortedEntries(readScopedImages(), arrangement.key)
  if (workspaceStore.getState().arrangement !== arrangement) return undefined
  return arrangeImages(readScopedImages(), {
    ...arrangement,
    scopePath,
    area: readBoardArea(),
    scale: canvasCamera.getState().live.scale,
    aspectRatios: measuredRatios,
  })
}
