import { randomUUID } from 'node:crypto'
import { basename } from 'node:path/posix'
import { pathExtension } from '../../../contracts/assets/pathParts'
import type { MessageKey } from '../../../contracts/language/english'
import { UserError } from '../../../contracts/language/UserError'
import { ensureContentBlobFromSource, getSharedContentStoreRoot } from '../../library/contents/contentBlobs'
import type { KnownState } from '../../library/files/ProjectFileRepository'
import { type DiskState, isOtherFile, isSameFile, isUnchanged } from '../../library/files/ScannedFile'
import { folderProcesses } from '../../library/folders/FolderProcesses'
import type { FoundFile } from '../../library/folders/folderQuestions'
import { hasErrorCode } from '../../library/hasErrorCode'
import type { IpcHandlerDependencies } from '../IpcHandlerDependencies'
import type { SourceFileRequest } from './resolveSourceFile'

const NOT_IN_PLACE: MessageKey = '文件或文件夹已不在原来的位置'

export interface IndexedFile extends FoundFile {
  readonly relativePath: string
}

/**
 * The file that people see at a path: another program may have renamed it a moment ago, and put another one in its place.
 * What it has been given since is recorded first. Null when it is gone; fails where another file of the space lies now,
 * also when a scan has recorded that one before people could see it.
 */
export async function findIndexedFile(
  dependencies: IpcHandlerDependencies,
  root: string,
  request: SourceFileRequest,
): Promise<IndexedFile | null> {
  const { projectRepository, projectFileRepository, assetVersionRepository } = dependencies
  const { projectDirectoryWatchService, scanJobService } = dependencies
  const { projectId } = request
  const sourceRelativePath = findSeenPath(dependencies, request)
  if (sourceRelativePath === null) return null
  const known = projectFileRepository.getKnownState(projectId, sourceRelativePath)
  const found = await findFile(root, sourceRelativePath)
  if (!known || (found && isAsKnown(found, known))) return found
  if (found && (isSameFile(found, known) || (await holdsKnownContent(found, known)))) {
    if (!isUnchanged(found, known)) await recordContent(dependencies, projectId, found, known)
    return found
  }

  const project = projectRepository.requireById(projectId)
  const { takenPaths } = await scanJobService.findPlaces(project)
  const file = projectFileRepository.getById(projectId, known.id)
  const followed = file && (await findFile(root, file.relativePath))
  if (!followed) return null
  // Other programs may have gone on meanwhile.
  const earlier = followed.relativePath === sourceRelativePath ? found : known
  const isOther =
    !isSameFile(followed, known) &&
    (!earlier ||
      isOtherFile(followed, earlier) ||
      projectFileRepository.findPathsOf(projectId, followed).some((path) => path !== followed.relativePath) ||
      assetVersionRepository.isLostFile(projectId, { ...followed, contentHash: null }))
  if (isOther || takenPaths.includes(followed.relativePath)) {
    // People have to see the other one first.
    projectDirectoryWatchService.scheduleReconcile(project)
    throw new UserError(NOT_IN_PLACE)
  }
  if (!isAsKnown(followed, known)) await recordContent(dependencies, projectId, followed, known)
  return followed
}

/** For what can't be done without the file. */
export async function requireIndexedFile(
  ...parameters: Parameters<typeof findIndexedFile>
): Promise<IndexedFile> {
  const file = await findIndexedFile(...parameters)
  if (!file) throw new UserError(NOT_IN_PLACE)
  return file
}

/** Fails when another file has taken the place of a found one before it could be acted on. */
export async function checkInPlace(root: string, found: IndexedFile): Promise<void> {
  const present = await findFile(root, found.relativePath)
  // Not every disk keeps to its numbers.
  const isReplaced =
    !present ||
    isOtherFile(present, found) ||
    (present.diskNumber !== found.diskNumber && !isUnchanged(present, found))
  if (isReplaced) throw new UserError(NOT_IN_PLACE)
}

/** Where the index has the file that the page shows; null when it is in no place that is known. */
function findSeenPath(
  { projectFileRepository: files, assetVersionRepository }: IpcHandlerDependencies,
  { projectId, sourceRelativePath, seenFile }: SourceFileRequest,
): string | null {
  if (!seenFile) return sourceRelativePath
  const { fileId, contentHash } = seenFile
  const file = files.getById(projectId, fileId) ?? files.getByRelativePath(projectId, sourceRelativePath)
  if (!file) return null
  if (contentHash === null || file.contentHash === contentHash) return file.relativePath
  // Most often it was saved anew.
  const known = files.getKnownState(projectId, file.relativePath)
  if (file.id !== fileId || (known && assetVersionRepository.isLostFile(projectId, known))) {
    throw new UserError(NOT_IN_PLACE)
  }
  return file.relativePath
}

async function findFile(root: string, relativePath: string): Promise<IndexedFile | null> {
  try {
    return { relativePath, ...(await folderProcesses.ask('findFile', root, relativePath)) }
  } catch (error) {
    if (hasErrorCode(error, 'ENOENT', 'ENOTDIR')) return null
    throw error
  }
}

function isAsKnown(found: DiskState, known: KnownState): boolean {
  if (!isUnchanged(found, known) || isOtherFile(found, known)) return false
  return known.diskNumber === null || known.diskNumber === found.diskNumber
}

async function holdsKnownContent({ path }: FoundFile, { contentHash }: KnownState): Promise<boolean> {
  return contentHash !== null && (await folderProcesses.read('hashProjectFile', path)) === contentHash
}

/** As a scan would, without its picture: that follows with the next one. */
async function recordContent(
  { projectFileRepository: files, assetVersionRepository, contentStoreBaseRoot }: IpcHandlerDependencies,
  projectId: string,
  { path, relativePath, size, modifiedAt, diskNumber, bornAt }: IndexedFile,
  { createdAt }: KnownState,
): Promise<void> {
  const { contentHash } = await ensureContentBlobFromSource(
    path,
    getSharedContentStoreRoot(contentStoreBaseRoot),
    (...paths) => folderProcesses.read('copyReferencedSource', ...paths),
  )
  const name = basename(relativePath)
  const state = { relativePath, size, modifiedAt, diskNumber, bornAt }
  files.writeTogether(() => {
    files.upsertBatch(projectId, randomUUID(), [
      { ...state, name, extension: pathExtension(name).slice(1), createdAt },
    ])
    const accepted = files.updateContentHashes(projectId, [{ ...state, contentHash }])
    assetVersionRepository.reconcileHashedFiles(projectId, accepted)
  })
}
