import type { Stats } from 'node:fs'

/** By these a file that has changed is told from one that has not. */
export interface FileState {
  readonly size: number
  readonly modifiedAt: string
}

/** A file as its folder lists it. */
export interface ScannedFile extends FileState {
  /** From the space's folder, separated by "/" on every platform. */
  readonly relativePath: string
  readonly name: string
  /** Lower case, without the dot. */
  readonly extension: string
  readonly createdAt: string
  /** By it the disk knows the file, whatever its name. */
  readonly diskNumber?: string
}

/** A file whose content is known; size and time are those of the listing that the hash belongs to. */
export interface HashedFile extends FileState {
  readonly relativePath: string
  readonly contentHash: string
  /** Pixels as shown, only of pictures. */
  readonly width?: number
  readonly height?: number
}

export function fileState({ size, mtimeMs }: Stats): FileState {
  return { size, modifiedAt: fileTimeText(mtimeMs) }
}

export function isUnchanged(current: FileState, recorded: FileState | undefined): boolean {
  return current.size === recorded?.size && current.modifiedAt === recorded.modifiedAt
}

const FIRST_TIME = Date.parse('0000-01-01T00:00:00.000Z')
const LAST_TIME = Date.parse('9999-12-31T23:59:59.999Z')

/**
 * A file's time, in milliseconds, as every record writes it. Times compare as texts, so each comes from here.
 * File systems hold dates that no record can; the nearest one stands for them.
 */
export function fileTimeText(milliseconds: number): string {
  return new Date(Math.min(Math.max(Math.round(milliseconds), FIRST_TIME), LAST_TIME)).toISOString()
}
