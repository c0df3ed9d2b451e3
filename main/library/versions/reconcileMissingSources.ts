import { basename, extname } from 'node:path/posix'
import { addReviewItem } from './addVersion'
import { normalizedPath } from './normalizedPath'
import type { SourceRow, VersionStatements } from './versionStatements'

/** How many sources one step looks at: enough to be fast, too few to hold up a window. */
const SOURCES_PER_STEP = 1000
const BEHIND_ALL_PATHS = '\u{10FFFF}'

/** Marks the next sources missing whose file has left the index; answers where to go on, undefined at the end. */
export function markMissingSources(
  statements: VersionStatements,
  projectId: string,
  afterPath: string,
): string | undefined {
  const now = new Date().toISOString()
  const lastPath = statements.findLaterPath.get({ projectId, afterPath, distance: SOURCES_PER_STEP })
  const part = { projectId, afterPath, lastPath: lastPath ?? BEHIND_ALL_PATHS }
  for (const path of statements.listUnindexedPaths.all(part)) {
    for (const source of statements.listPresentSources.all(projectId, normalizedPath(path))) {
      markMissing(statements, source, now)
    }
  }
  return lastPath
}

/** Follows a file that was moved or renamed on disk; answers its asset, null when it has none yet. */
export function moveSourcePath(
  statements: VersionStatements,
  projectId: string,
  sourcePath: string,
  targetPath: string,
): string | null {
  const now = new Date().toISOString()
  const source = statements.findSource.get(projectId, normalizedPath(sourcePath))
  // The file could take this place, so what the records still say of it is out of date.
  if (targetPath !== sourcePath) statements.removeIndexRow.run(projectId, targetPath)
  for (const other of statements.listPresentSources.all(projectId, normalizedPath(targetPath))) {
    if (other.id !== source?.id) markMissing(statements, other, now)
  }

  const name = basename(targetPath)
  const extension = extname(name).slice(1).toLowerCase()
  const { changes } = statements.moveIndexRow.run({ projectId, sourcePath, targetPath, name, extension })
  if (changes !== 1) throw new Error('素材索引不存在')
  if (!source) return null

  statements.setSourcePath.run({
    id: source.id,
    relativePath: targetPath,
    normalizedPath: normalizedPath(targetPath),
    now,
  })
  statements.setTitle.run({ assetId: source.assetId, title: name, now })
  return source.assetId
}

function markMissing(statements: VersionStatements, source: SourceRow, now: string): void {
  const { id, assetId, projectId } = source
  statements.setSourceMissing.run(id)
  if (statements.hasPendingReviewItem.get(assetId, 'missing')) return
  addReviewItem(
    statements,
    { projectId, assetId, versionId: null, reason: 'source-not-seen-during-reconcile' },
    now,
  )
}
