import type { Box } from '../../canvascore/layout/bounds'

/**
 * The least distance from an element down to the next one. Names keep their size on the screen while the board is
 * reduced, and either all of them fit there or none is drawn. Sorting first keeps the search short.
 */
export function measureNameRoom(elements: readonly Box[]): number {
  const sorted = [...elements].sort((one, other) => one.y - other.y)
  let least = Number.POSITIVE_INFINITY
  for (const [index, { x, y, width, height }] of sorted.entries()) {
    for (let next = index + 1; next < sorted.length; next += 1) {
      const other = sorted[next] as Box
      const distance = other.y - y - height
      if (distance >= least) break
      if (distance >= 0 && other.x < x + width && other.x + other.width > x) least = distance
    }
  }
  return least
}
