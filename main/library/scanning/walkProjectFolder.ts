import { type Dirent, lstatSync, opendirSync } from 'node:fs'
import { extname, join } from 'node:path'
import { PROJECT_ASSET_EXTENSIONS } from '../../../contracts/assets/fileExtensions'
import { fileTimeText, type ScannedFile } from '../files/ScannedFile'
import type { ListingCounts } from './scanMessages'

const IGNORED_DIRECTORIES = new Set(['.briskloom', '.git', '.idea', '.next', '.vscode', 'node_modules'])
const COUNT_REPORT_FILES = 32
export const LISTING_BATCH_SIZE = 64

export interface FileCounts {
  readonly totalFileCount: number
  readonly totalSupportedFileCount: number
}

export interface Listing extends ListingCounts {
  /** Also of what was there a moment ago: its whole disk may have been unplugged since. */
  readonly unreadPaths: readonly string[]
}

/** Reports at least every 32 files and once at the end. */
export function countDirectoryFiles(rootPath: string, report: (counts: FileCounts) => void): FileCounts {
  let totalFileCount = 0
  let totalSupportedFileCount = 0
  let reportedCount = 0
  walkFolders(rootPath, {
    onEntry(entry) {
      if (!entry.isFile()) return
      totalFileCount += 1
      if (isSupportedFile(entry.name)) totalSupportedFileCount += 1
      if (totalFileCount - reportedCount < COUNT_REPORT_FILES) return
      reportedCount = totalFileCount
      report({ totalFileCount, totalSupportedFileCount })
    },
  })
  report({ totalFileCount, totalSupportedFileCount })
  return { totalFileCount, totalSupportedFileCount }
}

/** Hands out the supported files in batches of 64, the last one with what remains, even if that is nothing. */
export function scanDirectory(
  rootPath: string,
  handOut: (files: readonly ScannedFile[], counts: ListingCounts) => void,
): Listing {
  const unreadPaths: string[] = []
  let processedCount = 0
  let ignoredCount = 0
  let files: ScannedFile[] = []

  const count = () => ({ processedCount, ignoredCount, failedCount: unreadPaths.length })
  walkFolders(rootPath, {
    onEntry(entry, relativePath) {
      if (entry.isFile()) processedCount += 1
      if (entry.isFile() && isSupportedFile(entry.name)) {
        try {
          files.push(readScannedFile(rootPath, relativePath, entry.name))
        } catch {
          unreadPaths.push(relativePath)
        }
      } else if (!entry.isDirectory() || !isEnteredFolder(entry.name)) {
        ignoredCount += 1
      }
      if (files.length < LISTING_BATCH_SIZE) return
      handOut(files, count())
      files = []
    },
    onUnreadFolder: (relativePath) => unreadPaths.push(relativePath),
  })
  handOut(files, count())
  return { ...count(), unreadPaths }
}

export function readScannedFile(rootPath: string, relativePath: string, name: string): ScannedFile {
  // Not following links: a file that was replaced by one since its folder was read may lead anywhere.
  const stats = lstatSync(join(rootPath, relativePath))
  if (!stats.isFile()) throw new Error(`Not a file any more: ${relativePath}`)
  const modifiedAt = fileTimeText(stats.mtimeMs)
  return {
    relativePath,
    name,
    extension: extname(name).slice(1).toLowerCase(),
    size: stats.size,
    createdAt: stats.birthtimeMs > 0 ? fileTimeText(stats.birthtimeMs) : modifiedAt,
    modifiedAt,
    diskNumber: String(stats.ino),
  }
}

interface FolderVisitor {
  onEntry(entry: Dirent, relativePath: string): void
  onUnreadFolder?(relativePath: string): void
}

/**
 * The folder found last comes first. Reading blocks the thread on purpose: in a thread of its own that is ten
 * times faster than awaiting each file.
 */
function walkFolders(rootPath: string, visitor: FolderVisitor): void {
  const folders = ['']
  for (let folder = folders.pop(); folder !== undefined; folder = folders.pop()) {
    const directory = openFolder(join(rootPath, folder))
    if (!directory) {
      visitor.onUnreadFolder?.(folder)
      continue
    }
    try {
      for (let entry = directory.readSync(); entry; entry = directory.readSync()) {
        const relativePath = folder ? `${folder}/${entry.name}` : entry.name
        if (entry.isDirectory() && isEnteredFolder(entry.name)) folders.push(relativePath)
        visitor.onEntry(entry, relativePath)
      }
    } finally {
      directory.closeSync()
    }
  }
}

function openFolder(path: string) {
  try {
    return opendirSync(path, { bufferSize: 1024 })
  } catch {
    return null
  }
}

function isEnteredFolder(name: string): boolean {
  return !isHiddenEntry(name) && !IGNORED_DIRECTORIES.has(name)
}

function isSupportedFile(name: string): boolean {
  return !isHiddenEntry(name) && PROJECT_ASSET_EXTENSIONS.has(extname(name).toLowerCase())
}

function isHiddenEntry(name: string): boolean {
  return name.startsWith('.')
}
