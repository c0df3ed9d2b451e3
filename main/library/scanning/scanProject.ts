import { availableParallelism } from 'node:os'
import { describeFailure } from '../describeFailure'
import type { HashedFile, ScannedFile } from '../files/ScannedFile'
import { type HashResult, hashScannedFile } from './hashScannedFile'
import type { ScanWorkerData, ScanWorkerMessage } from './scanMessages'
import { countDirectoryFiles, LISTING_BATCH_SIZE, scanDirectory } from './walkProjectFolder'

const CHUNK_SIZE = 4
const HASHED_FILES_PER_MESSAGE = 16
/** How far later files may run ahead of the first one that is still being hashed. */
const MAX_FILES_AHEAD = 64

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
    emit({ type: 'indexComplete', ...listing })

    // The newest stand first in the gallery: what arrives later must not push aside what is there already.
    listed.sort(
      (one, other) => Number(one.modifiedAt < other.modifiedAt) - Number(one.modifiedAt > other.modifiedAt),
    )
    const hashFailures = await hashFiles(data, listed, listing.failedCount, emit)
    emit({
      type: 'complete',
      ...listing,
      thumbnailProcessedCount: listed.length,
      failedCount: listing.failedCount + hashFailures,
      unreadPaths,
    })
  } catch (error) {
    emit({ type: 'error', error: describeFailure(error, '文件读取失败，请重试') })
  }
}

/** Reports in the order of the files, whichever is done first; answers the number of failures. */
async function hashFiles(
  data: ScanWorkerData,
  files: readonly ScannedFile[],
  listingFailures: number,
  emit: Emit,
): Promise<number> {
  const knownFiles = await data.knownFiles
  const takeResult = startAhead(files, (file) =>
    hashScannedFile(data, file, knownFiles.get(file.relativePath)),
  )
  let failures = 0
  let processedCount = 0
  let reportedCount = 0
  let pending: HashedFile[] = []
  const report = () => {
    emit({
      type: 'thumbnailBatch',
      files: pending,
      thumbnailProcessedCount: processedCount,
      failedCount: listingFailures + failures,
    })
    reportedCount = processedCount
    pending = []
  }

  while (processedCount < files.length) {
    const result = takeResult()
    const { file, isFailed } = result instanceof Promise ? await result : result
    if (file) pending.push(file)
    if (isFailed) failures += 1
    processedCount += 1
    const isChunkDone = processedCount % CHUNK_SIZE === 0 && pending.length >= HASHED_FILES_PER_MESSAGE
    const isBatchDone = processedCount % LISTING_BATCH_SIZE === 0 || processedCount === files.length
    if (isChunkDone || (isBatchDone && processedCount > reportedCount)) report()
  }
  return failures
}

/** Hashes as many files at once as there are cores; each call takes the next result in the files' order. */
function startAhead(
  files: readonly ScannedFile[],
  hash: (file: ScannedFile) => HashResult | Promise<HashResult>,
): () => HashResult | Promise<HashResult> {
  const parallelFiles = availableParallelism() + 4
  const results: (HashResult | Promise<HashResult>)[] = []
  const waiting = files.values()
  let running = 0
  const fill = () => {
    while (running < parallelFiles && results.length < MAX_FILES_AHEAD) {
      const { value: file } = waiting.next()
      if (!file) return
      const result = hash(file)
      results.push(result)
      if (!(result instanceof Promise)) continue
      running += 1
      void result.then(() => {
        running -= 1
        fill()
      })
    }
  }
  return () => {
    fill()
    return results.shift() as HashResult | Promise<HashResult>
  }
}
