import { randomUUID } from 'node:crypto'
import { stat } from 'node:fs/promises'
import type { ImportAssetFile, ProjectAssetImportConflict } from '../../../contracts/assets/importRecords'
import { pathExists } from '../contents/installTemporaryFile'
import { type FileState, fileState } from '../files/ScannedFile'
import type { ImportSpace, ImportStores } from './importSingleFile'
import { importTargetPath, resolveInside } from './importTarget'
import {
  detectSupportedExtension,
  hashImportInput,
  MAX_NATIVE_SOURCE_FILE_BYTES,
  readImportMetadata,
} from './readImportFile'

const PREFLIGHT_SESSION_TTL_MS = 10 * 60 * 1000

/** The last incoming file that wants a path, whichever request it came with. */
interface SeenInput {
  /** Kept between requests only where it holds no bytes. */
  file: ImportAssetFile | null
  readonly nativePath: string | null
  readonly size: number
  contentHash?: string
}

export type SeenInputs = Map<string, SeenInput>

interface PreflightSession {
  readonly projectId: string
  readonly seenInputs: SeenInputs
  expiresAt: number
}

/** Inspections that span several requests, so that files of a later one are compared with earlier ones. */
export class PreflightSessions {
  readonly #sessions = new Map<string, PreflightSession>()

  /** Continues the named session; begins one when it is unknown, of another space or too old. */
  open(
    projectId: string,
    preflightId: string = randomUUID(),
  ): { preflightId: string; seenInputs: SeenInputs } {
    const now = Date.now()
    for (const [id, { expiresAt }] of this.#sessions) if (expiresAt <= now) this.#sessions.delete(id)
    const known = this.#sessions.get(preflightId)
    const session =
      known?.projectId === projectId ? known : { projectId, seenInputs: new Map(), expiresAt: 0 }
    session.expiresAt = now + PREFLIGHT_SESSION_TTL_MS
    this.#sessions.set(preflightId, session)
    return { preflightId, seenInputs: session.seenInputs }
  }

  forget(preflightId: string): void {
    this.#sessions.delete(preflightId)
  }
}

/** The incoming files whose path in the space is taken, be it by another incoming file. */
export async function findImportConflicts(
  stores: ImportStores,
  space: ImportSpace,
  files: readonly ImportAssetFile[],
  seenInputs: SeenInputs = new Map(),
): Promise<ProjectAssetImportConflict[]> {
  const conflicts: ProjectAssetImportConflict[] = []
  for (const [fileIndex, file] of files.entries()) {
    const conflict = await findConflict(stores, space, file, seenInputs)
    if (conflict) conflicts.push({ fileIndex, ...conflict })
  }
  for (const seen of seenInputs.values()) if (!seen.nativePath) seen.file = null
  return conflicts
}

async function findConflict(
  { files, versions }: ImportStores,
  { projectId, rootPath }: ImportSpace,
  file: ImportAssetFile,
  seenInputs: SeenInputs,
): Promise<Omit<ProjectAssetImportConflict, 'fileIndex'> | null> {
  const metadata = await readImportMetadata(file)
  if (!metadata || metadata.size === 0 || metadata.size > MAX_NATIVE_SOURCE_FILE_BYTES) return null
  const { size, nativePath, picture } = metadata
  const extension = detectSupportedExtension(file, picture)
  if (!extension) return null

  const relativePath = importTargetPath(file, extension)
  const absolutePath = resolveInside(rootPath, relativePath, '图片路径无效')
  const earlier = seenInputs.get(relativePath)
  const incoming: SeenInput = { file, nativePath, size }
  seenInputs.set(relativePath, incoming)
  // The records outlive a file that was thrown away, and dropping it in again is no conflict.
  const isThere = await pathExists(absolutePath)
  if (!earlier && !isThere) return null
  const indexed = isThere ? files.getByRelativePath(projectId, relativePath) : null
  const source = isThere ? versions.getSourceIndex(projectId, relativePath) : null

  incoming.contentHash = await hashImportInput(file, nativePath)
  if (earlier?.file && !earlier.contentHash) {
    earlier.contentHash = await hashImportInput(earlier.file, earlier.nativePath)
  }
  const existingHash =
    source?.workingContentHash ?? source?.sourceContentHash ?? indexed?.contentHash ?? earlier?.contentHash
  const onDisk = indexed || source ? null : await readDiskFile(absolutePath)
  return {
    name: file.name,
    relativePath,
    incomingSize: size,
    existingSize: indexed?.size ?? source?.size ?? onDisk?.size ?? earlier?.size ?? null,
    existingModifiedAt: indexed?.modifiedAt ?? source?.modifiedAt ?? onDisk?.modifiedAt ?? null,
    sameContent: existingHash === incoming.contentHash,
  }
}

async function readDiskFile(path: string): Promise<FileState | null> {
  try {
    const stats = await stat(path)
    return stats.isFile() ? fileState(stats) : null
  } catch {
    return null
  }
}
