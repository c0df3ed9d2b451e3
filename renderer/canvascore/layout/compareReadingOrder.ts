import { compareNames } from '../../../contracts/assets/compareNames'
import type { Box } from './bounds'

/** Something that stands on the board. */
export interface PlacedItem extends Box {
  readonly id: string
}

/** From top to bottom, then from left to right. */
export function compareReadingOrder(one: PlacedItem, other: PlacedItem): number {
  return one.y - other.y || one.x - other.x || compareNames(one.id, other.id)
}
