import type { FileState } from '../files/ScannedFile'

export interface IndexedPlace extends FileState {
  readonly relativePath: string
  readonly diskNumber: string | null
}

/**
 * A number made of a file's path, size, time and disk number: when one of them has changed, the number is another one. To
 * keep all four of each file in a large space would take half as long again as reading the folder. One change in a
 * hundred thousand million goes unnoticed by chance, until the file changes again.
 */
export function fileTrace(
  relativePath: string,
  size: number,
  modifiedMs: number,
  diskNumber: number,
): number {
  let one = 0x9e3779b9
  let other = 0x85ebca6b
  const add = (value: number) => {
    one = Math.imul(one ^ value, 0x9e3779b1)
    other = Math.imul(other ^ value, 0x5f356495)
  }
  for (let place = 0; place < relativePath.length; place++) add(relativePath.charCodeAt(place))
  for (const value of [size, modifiedMs, diskNumber]) {
    add(value)
    add(value / 2 ** 32)
  }
  one = Math.imul(one ^ (one >>> 16), 0x85ebca6b) ^ Math.imul(other ^ (other >>> 13), 0xc2b2ae35)
  other = Math.imul(other ^ (other >>> 16), 0x85ebca6b) ^ Math.imul(one ^ (one >>> 13), 0xc2b2ae35)
  return (other & 0x1fffff) * 2 ** 32 + (one >>> 0)
}

/** The trace that the file has on disk as long as nobody changes it. Without a disk number it has another one there. */
export function indexedTrace({ relativePath, size, modifiedAt, diskNumber }: IndexedPlace): number {
  return fileTrace(relativePath, size, Date.parse(modifiedAt), Number(diskNumber))
}
