import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { isProjectRasterExtension } from '../../../contracts/assets/fileExtensions'
import { readDatabase } from '../database/openProjectDatabase'
import { getThumbnailPath } from '../pictures/ensureProjectThumbnail'
import { startWorker } from '../startWorker'
import type { ScanTask } from './scanMessages'

/** For fewer files, starting a thread takes longer than looking. */
const WORTH_A_THREAD = 5000

type IndexRow = [relativePath: string, contentHash: string | null, hasSize: 0 | 1 | null]

/**
 * Answers the files in the index that a scan has to work on although they have not changed: without a hash or without
 * their small picture. For many files it looks beside the calling thread.
 */
export async function findIncompleteFiles(task: ScanTask): Promise<readonly string[]> {
  if (!hasManyFiles(task)) return listIncompleteFiles(task)
  const worker = startWorker('incompleteFilesWorker', import.meta.url, { workerData: task })
  const [paths] = await once(worker, 'message')
  return paths
}

function hasManyFiles({ databasePath, projectId }: ScanTask): boolean {
  const select = `SELECT 1 FROM project_files WHERE project_id = ? LIMIT 1 OFFSET ${WORTH_A_THREAD}`
  return readDatabase(databasePath, (database) => database.prepare(select).get(projectId) !== undefined)
}

export function listIncompleteFiles({ databasePath, projectId, thumbnailCacheRoot }: ScanTask): string[] {
  return readDatabase(databasePath, (database) => {
    const rows = database.prepare<[string], IndexRow>(selectIndex).raw().iterate(projectId)
    const paths: string[] = []
    for (const [relativePath, contentHash, hasSize] of rows) {
      const hasPicture = () =>
        hasSize && existsSync(getThumbnailPath(thumbnailCacheRoot, contentHash ?? '', 'gallery'))
      if (contentHash && (!isProjectRasterExtension(relativePath) || hasPicture())) continue
      paths.push(relativePath)
    }
    return paths
  })
}

const selectIndex = `
  SELECT relative_path, content_hash, width > 0 AND height > 0 FROM project_files
  WHERE project_id = ? ORDER BY relative_path`
