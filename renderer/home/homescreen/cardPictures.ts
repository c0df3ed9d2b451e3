import { assetUrl } from '../../../contracts/assets/assetAddress'
import type { ProjectFile } from '../../../contracts/spaces/fileIndexRecords'
import { hasRasterPreview } from '../../canvascore/organize/fileKinds'
import { appStore } from '../appStore'
import { getFreshInitialFiles, requestProjectInitialFiles } from '../data/spaceSnapshots'

/** The newest picture of a space, for its card. */
function findCardPicture(files: readonly ProjectFile[]): ProjectFile | undefined {
  return files.find((file) => file.contentHash && hasRasterPreview(file))
}

export function getPictureAddress(file: ProjectFile): string {
  return assetUrl(file.projectId, file, 'canvas')
}

/** As many cards as a window shows at first. */
export const FIRST_CARDS = 12
const CARDS_TOGETHER = 4

/**
 * Finds a picture for these spaces' cards, and how many files they hold where that isn't known. A few cards at a time:
 * the main process answers other questions in between, such as those for the first cards' pictures.
 */
export async function readCardPictures(projectIds: readonly string[]): Promise<void> {
  for (let first = 0; first < projectIds.length; first += CARDS_TOGETHER) {
    await readTogether(projectIds.slice(first, first + CARDS_TOGETHER))
  }
}

async function readTogether(projectIds: readonly string[]): Promise<void> {
  await Promise.allSettled(projectIds.map(requestProjectInitialFiles))
  appStore.setState((state) => {
    const cardPictures = new Map(state.cardPictures)
    const fileCounts = new Map(state.fileCounts)
    for (const id of projectIds) {
      // A space that has changed meanwhile is read again by whoever noticed that.
      const initial = getFreshInitialFiles(id)
      if (!initial) continue
      cardPictures.set(id, findCardPicture(initial.files))
      if (!fileCounts.has(id)) fileCounts.set(id, initial.fileCount)
    }
    return { cardPictures, fileCounts }
  })
}
