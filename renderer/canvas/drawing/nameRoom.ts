import type { Box } from '../../canvascore/layout/bounds'

/**
 * For each box, how far it is down to the next one below it. Names keep their size on the screen while the board is
 * reduced, and have to fit there. Sorting first keeps the search short.
 */
export function measureNameRoom<Element extends Box>(elements: readonly Element[]): Map<Element, number> {
  const sorted = [...elements].sort((one, other) => one.y - other.y)
  return new Map(
    sorted.map((element, index) => {
      const bottom = element.y + element.height
      for (let next = index + 1; next < sorted.length; next += 1) {
        const other = sorted[next] as Element
        const isBelow =
          other.y >= bottom && other.x < element.x + element.width && other.x + other.width > element.x
        if (isBelow) return [element, other.y - bottom]
      }
      return [element, Number.POSITIVE_INFINITY]
    }),
  )
}
