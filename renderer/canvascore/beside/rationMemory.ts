const LISTS = [
  Int8Array,
  Uint8Array,
  Uint8ClampedArray,
  Int16Array,
  Uint16Array,
  Int32Array,
  Uint32Array,
  Float32Array,
  Float64Array,
] as const

let bytesLeft = Number.POSITIVE_INFINITY

/**
 * Readers of files make room for as much as a file says, or unpacks to: a few kilobytes can take all memory. From now on
 * they get so many bytes together, and fail when they want more.
 */
export function rationMemory(bytes: number): void {
  watchLists()
  bytesLeft = bytes
}

/** Also for what a reader will hold in other forms than the lists below. */
export function takeMemory(bytes: number): void {
  bytesLeft -= bytes
  if (bytesLeft < 0) throw new RangeError('The file unpacks to more than it may.')
}

let isWatched = false

function watchLists(): void {
  if (isWatched) return
  isWatched = true
  for (const List of LISTS) {
    const rationed: typeof List = new Proxy(List, {
      construct(_, values, maker) {
        const [source] = values
        const length =
          typeof source === 'number' ? source : source instanceof ArrayBuffer ? 0 : source?.length
        takeMemory((length ?? 0) * List.BYTES_PER_ELEMENT)
        return Reflect.construct(List, values, maker === rationed ? List : maker)
      },
    })
    Object.assign(globalThis, { [List.name]: rationed })
  }
  const { slice } = ArrayBuffer.prototype
  ArrayBuffer.prototype.slice = function (start, end) {
    takeMemory(new Uint8Array(this).subarray(start, end).byteLength)
    return slice.call(this, start, end)
  }
}
