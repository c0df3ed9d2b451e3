import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { isProjectRasterExtension } from '../../../contracts/assets/fileExtensions'
import { readDatabase } from '../database/openProjectDatabase'
import { getThumbnailPath } from '../pictures/ensureProjectThumbnail'
import { startWorker } from '../startWorker'
import type { ScanTask } from './scanMessages'

/** For fewer files, starting a thread takes longer than looking. */
const WORTH_A_THREAD = 5000

export interface IndexGaps {
  /** Files without a hash or without their small picture: a scan has to work on them although they have not changed. */
  readonly incompletePaths: readonly string[]
  /** Whether an asset still counts as present although its file has left the index: a scan was cut short. */
  readonly hasStraySources: boolean
}

type IndexRow = [relativePath: string, contentHash: string | null, hasSize: 0 | 1 | null]

/** For many files it looks beside the calling thread. */
export async function findIndexGaps(task: ScanTask): Promise<IndexGaps> {
  if (!hasManyFiles(task)) return readIndexGaps(task)
  const worker = startWorker('indexGapsWorker', import.meta.url, { workerData: task })
  const [gaps] = await once(worker, 'message')
  return gaps
}

function hasManyFiles({ databasePath, projectId }: ScanTask): boolean {
  const select = `SELECT 1 FROM project_files WHERE project_id = ? LIMIT 1 OFFSET ${WORTH_A_THREAD}`
  return readDatabase(databasePath, (database) => database.prepare(select).get(projectId) !== undefined)
}

export function readIndexGaps({ databasePath, projectId, thumbnailCacheRoot }: ScanTask): IndexGaps {
  return readDatabase(databasePath, (database) => {
    const hasStraySources = database.prepare(selectStraySource).get(projectId) !== undefined
    const incompletePaths: string[] = []
    const rows = database.prepare<[string], IndexRow>(selectIndex).raw().iterate(projectId)
    for (const [relativePath, contentHash, hasSize] of rows) {
      const hasPicture = () =>
        hasSize && existsSync(getThumbnailPath(thumbnailCacheRoot, contentHash ?? '', 'gallery'))
      if (contentHash && (!isProjectRasterExtension(relativePath) || hasPicture())) continue
      incompletePaths.push(relativePath)
    }
    return { incompletePaths, hasStraySources }
  })
}

const selectIndex = `
  SELECT relative_path, content_hash, width > 0 AND height > 0 FROM project_files
  WHERE project_id = ? ORDER BY relative_path`

const selectStraySource = `
  SELECT 1 FROM asset_sources source
  WHERE project_id = ? AND state = 'present' AND NOT EXISTS (
    SELECT 1 FROM project_files file
    WHERE file.project_id = source.project_id AND file.relative_path = source.relative_path
  ) LIMIT 1`
