import { availableParallelism } from 'node:os'
import { compareNewestFirst } from '../../../contracts/assets/compareNames'
import {
  isProjectCameraImageExtension,
  isProjectPsdExtension,
} from '../../../contracts/assets/fileExtensions'
import { describeFailure } from '../describeFailure'
import type { HashedFile, ScannedFile } from '../files/ScannedFile'
import { followFiles } from './followFiles'
import { type HashResult, hashScannedFile } from './hashScannedFile'
import type { FilePlace, KnownFiles, ScanFolders, ScanWorkerData, ScanWorkerMessage } from './scanMessages'
import { countDirectoryFiles, scanDirectory } from './walkProjectFolder'

/** The files that fill the first screen are told at once. */
const FIRST_FILES = 96
const FIRST_FILES_PER_MESSAGE = 4
const FILES_PER_MESSAGE = 16
const LONGEST_WAIT_MS = 100

const PLACES_PER_MESSAGE = 1000

const SLOW_FILE_BYTES = 32 * 1024 * 1024
const SLOW_FILES_TOGETHER = 2

type Emit = (message: ScanWorkerMessage) => void

/** Counts, lists and hashes the files of a space's folder; its last message is "complete" or "error". */
export async function scanProject(data: ScanWorkerData, emit: Emit): Promise<void> {
  try {
    const counts = countDirectoryFiles(data.rootPath, ({ totalFileCount, totalSupportedFileCount }) =>
      emit({
        type: 'countProgress',
        countedFileCount: totalFileCount,
        countedSupportedFileCount: totalSupportedFileCount,
      }),
    )
    emit({ type: 'count', ...counts })

    const listed: ScannedFile[] = []
    const { unreadPaths, ...listing } = scanDirectory(data.rootPath, (files, listingCounts) => {
      listed.push(...files)
      emit({ type: 'batch', files, ...listingCounts })
    })
    if (listing.failedCount > 0 && listed.length === 0 && listing.ignoredCount === 0) {
      // An unplugged disk must not look like a folder whose files were all deleted.
      throw new Error('无法读取这个目录，请检查权限或位置')
    }
    const { knownFiles, movedFiles } = followFiles(listed, await data.knownFiles)
    emit({ type: 'indexComplete', ...listing, unreadPaths, movedFiles })

    // As the gallery shows them: what arrives later must not push aside what is there already.
    listed.sort(compareNewestFirst)
    const hashFailures = await hashFiles(data, knownFiles, listed, listing.failedCount, emit)
    tellNewPlaces(listed, knownFiles, emit)
    emit({
      type: 'complete',
      ...listing,
      thumbnailProcessedCount: listed.length,
      failedCount: listing.failedCount + hashFailures,
    })
  } catch (error) {
    emit({ type: 'error', error: describeFailure(error, '文件读取失败，请重试') })
  }
}

/** Last of all: a scan that was cut short must find swapped files again. */
function tellNewPlaces(files: readonly ScannedFile[], knownFiles: KnownFiles, emit: Emit): void {
  const places = files.flatMap(({ relativePath, diskNumber }): FilePlace[] =>
    diskNumber && knownFiles.get(relativePath)?.diskNumber !== diskNumber
      ? [{ relativePath, diskNumber }]
      : [],
  )
  for (let start = 0; start < places.length; start += PLACES_PER_MESSAGE) {
    emit({ type: 'diskNumbers', places: places.slice(start, start + PLACES_PER_MESSAGE) })
  }
}

/** Reports what is finished, nearly in the order of the files; answers the number of failures. */
async function hashFiles(
  folders: ScanFolders,
  knownFiles: KnownFiles,
  files: readonly ScannedFile[],
  listingFailures: number,
  emit: Emit,
): Promise<number> {
  let failures = 0
  let processedCount = 0
  let reportedCount = 0
  let hashed: HashedFile[] = []
  let unreadable: ScannedFile[] = []
  let timer: NodeJS.Timeout | undefined
  const report = () => {
    clearTimeout(timer)
    timer = undefined
    emit({
      type: 'thumbnailBatch',
      files: hashed,
      unreadableFiles: unreadable,
      thumbnailProcessedCount: processedCount,
      failedCount: listingFailures + failures,
    })
    reportedCount = processedCount
    hashed = []
    unreadable = []
  }
  const take = (listedFile: ScannedFile, { file, isFailed, isUnreadable }: HashResult) => {
    if (file) hashed.push(file)
    if (isUnreadable) unreadable.push(listedFile)
    if (isFailed) failures += 1
    processedCount += 1
    const batch = processedCount <= FIRST_FILES ? FIRST_FILES_PER_MESSAGE : FILES_PER_MESSAGE
    if (processedCount - reportedCount >= batch) report()
    else timer ??= setTimeout(report, LONGEST_WAIT_MS)
  }
  const hashAll = async (...lists: Iterable<ScannedFile>[]) => {
    for (const list of lists) {
      for (const file of list) {
        const result = hashScannedFile(folders, file, knownFiles.get(file.relativePath))
        // Most files of most scans have not changed, and waiting for each would take most of the time.
        take(file, result instanceof Promise ? await result : result)
      }
    }
  }

  const listOf = (kind: FileKind) => files.filter((file) => findKind(file) === kind).values()
  const [quick, lone, slow] = [listOf('quick'), listOf('lone'), listOf('slow')]
  // None waits for files of another kind, and who has no more of his own helps with the others.
  await Promise.all([
    ...Array.from({ length: availableParallelism() + 4 }, () => hashAll(quick, lone, slow)),
    ...Array.from({ length: Math.ceil(availableParallelism() / 2) }, () => hashAll(lone, slow)),
    ...Array.from({ length: SLOW_FILES_TOGETHER }, () => hashAll(slow)),
  ])
  if (processedCount > reportedCount) report()
  return failures
}

/** "lone" are drawings and camera pictures, each of which takes a process for itself. */
type FileKind = 'quick' | 'lone' | 'slow'

function findKind({ extension, size }: ScannedFile): FileKind {
  if (size > SLOW_FILE_BYTES || isProjectPsdExtension(extension)) return 'slow'
  return extension === 'svg' || isProjectCameraImageExtension(extension) ? 'lone' : 'quick'
}
