import { describeFile, type TemporaryLibrary } from '../temporaryLibrary'

/** Records many files and their versions as a scan would, without a file on disk. */
export function fillSpace({ files, assets }: TemporaryLibrary, projectId: string, fileCount: number): void {
  for (let first = 0; first < fileCount; first += 1000) {
    const folder = `Photos/Journey ${first / 1000}`
    const part = Array.from({ length: 1000 }, (_, index) =>
      describeFile(`${folder}/picture-${index}.jpg`, `picture ${first + index}`),
    )
    files.writeTogether(() => {
      files.upsertBatch(projectId, 'scan', part)
      assets.reconcileHashedFiles(projectId, files.updateContentHashes(projectId, part))
    })
  }
}
