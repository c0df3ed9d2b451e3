/** A file as its folder lists it. */
export interface ScannedFile {
  /** From the space's folder, separated by "/" on every platform. */
  readonly relativePath: string
  readonly name: string
  /** Lower case, without the dot. */
  readonly extension: string
  readonly size: number
  readonly createdAt: string
  readonly modifiedAt: string
}

/** A file whose content is known; size and time are those of the listing that the hash belongs to. */
export interface HashedFile {
  readonly relativePath: string
  readonly size: number
  readonly modifiedAt: string
  readonly contentHash: string
  /** Pixels as shown, only of pictures. */
  readonly width?: number
  readonly height?: number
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
