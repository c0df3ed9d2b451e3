import { assetUrl } from '../../../contracts/assets/assetAddress'
import type { ProjectFile } from '../../../contracts/spaces/fileIndexRecords'
import { hasRasterPreview } from '../../canvascore/organize/fileKinds'
import { appStore } from '../appStore'
import { requestProjectInitialFiles } from '../data/spaceSnapshots'

/** The newest picture of a space, for its card. */
export function findPreviewFile(files: readonly ProjectFile[]): ProjectFile | undefined {
  return files.find((file) => file.contentHash && hasRasterPreview(file))
}

export function getPreviewAddress(file: ProjectFile): string {
  return assetUrl(file.projectId, file, 'canvas')
}

async function readPreviewFile(projectId: string): Promise<ProjectFile | undefined> {
  const initial = await requestProjectInitialFiles(projectId).catch(() => undefined)
  return initial && findPreviewFile(initial.files)
}

/** Finds a picture for every card. A newer call takes the place of one still under way. */
let latestRun = 0
export async function readProjectPreviews(projectIds: readonly string[]): Promise<void> {
  latestRun += 1
  const run = latestRun
  const files = await Promise.all(projectIds.map(readPreviewFile))
  if (run !== latestRun) return
  appStore.setState({ previewFiles: new Map(projectIds.map((id, index) => [id, files[index]])) })
}

export async function refreshProjectPreview(projectId: string): Promise<void> {
  const file = await readPreviewFile(projectId)
  appStore.setState(({ previewFiles }) => ({ previewFiles: new Map(previewFiles).set(projectId, file) }))
}
