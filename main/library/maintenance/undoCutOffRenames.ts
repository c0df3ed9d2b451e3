import type { ProjectFileRepository } from '../files/ProjectFileRepository'
import { folderProcesses } from '../folders/FolderProcesses'

/**
 * Gives each file that was being renamed when the application was killed its one earlier name. Otherwise two names could
 * share its bytes, and an edit of one would change both.
 */
export async function undoCutOffRenames(files: ProjectFileRepository): Promise<void> {
  const undone = files.listNotedRenames().map(async ({ sourcePath, targetPath, forget }) => {
    await folderProcesses.ask('undoRename', sourcePath, targetPath)
    forget()
  })
  // Where a drive is gone, the next start tries again.
  await Promise.allSettled(undone)
}
