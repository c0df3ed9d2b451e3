import type { SharedPixels } from './PictureEdit'

interface Stretch {
  readonly width: number
  /** Pixels of the source for each pixel across and down. */
  readonly stepX: number
  readonly stepY: number
  /** The source begins anew at its edge; else its edge goes on. */
  readonly repeats: boolean
}

/** Smoothly enlarges a small picture, row by row. Each answer is good until the next one. */
export function stretchRows(source: SharedPixels, stretch: Stretch): (row: number) => Float32Array {
  const { data, channels } = source
  const rowLength = source.width * channels
  const mixed = new Float32Array(rowLength)
  const answer = new Float32Array(stretch.width * channels)
  const columns = Array.from({ length: stretch.width }, (_, column) =>
    findNeighbours(column, stretch.stepX, source.width, stretch.repeats),
  )
  const lefts = Int32Array.from(columns, ({ first }) => first * channels)
  const rights = Int32Array.from(columns, ({ second }) => second * channels)
  const shares = Float32Array.from(columns, ({ share }) => share)

  return (row) => {
    const { first, second, share } = findNeighbours(row, stretch.stepY, source.height, stretch.repeats)
    for (let place = 0; place < rowLength; place++) {
      const upper = data[first * rowLength + place] as number
      mixed[place] = upper + ((data[second * rowLength + place] as number) - upper) * share
    }
    let place = 0
    for (let column = 0; column < stretch.width; column++) {
      const left = lefts[column] as number
      const right = rights[column] as number
      const rightShare = shares[column] as number
      for (let channel = 0; channel < channels; channel++) {
        const value = mixed[left + channel] as number
        answer[place++] = value + ((mixed[right + channel] as number) - value) * rightShare
      }
    }
    return answer
  }
}

/** The two pixels of the source between whose middles a pixel's middle lies, and the second one's share. */
function findNeighbours(pixel: number, step: number, size: number, repeats: boolean) {
  const position = (pixel + 0.5) * step - 0.5
  const floor = Math.floor(position)
  const [first, second] = [floor, floor + 1].map((index) =>
    repeats ? ((index % size) + size) % size : Math.min(size - 1, Math.max(0, index)),
  ) as [number, number]
  return { first, second, share: position - floor }
}
