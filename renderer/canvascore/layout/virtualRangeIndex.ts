/** Where an item lies in its collection, in pixels from the collection's top left corner. */
export interface VirtualRangePosition {
  readonly id: string
  readonly left: number
  readonly top: number
  readonly bottom: number
}

/** A band of the scroll axis, empty when it does not end after its start. */
export interface VirtualRange {
  readonly start: number
  readonly end: number
}

/** Neighbouring items with one top. */
interface VirtualRangeBucket<Item> extends VirtualRange {
  readonly start: number
  end: number
  readonly items: Item[]
}

/** Answers quickly which items of a long laid-out collection meet a band of it. Built anew when items move. */
export interface VirtualRangeIndex<Item> {
  /** Lists of buckets by rising start: a single one for rows, one for each column of a masonry from left to right. */
  readonly lanes: readonly (readonly VirtualRangeBucket<Item>[])[]
  /** The items at the very top. */
  readonly firstItems: readonly Item[]
  readonly hasMultipleRows: boolean
  readonly itemById: ReadonlyMap<string, Item>
  readonly orderByItem: ReadonlyMap<Item, number>
}

export function buildVirtualRangeIndex<Item>(
  items: readonly Item[],
  mode: 'rows' | 'columns',
  getPosition: (item: Item) => VirtualRangePosition,
): VirtualRangeIndex<Item> {
  const lanesByLeft = new Map<number, VirtualRangeBucket<Item>[]>()
  const itemById = new Map<string, Item>()
  const orderByItem = new Map<Item, number>()
  let reachesDown = false
  for (const item of items) {
    const { id, left, top, bottom } = getPosition(item)
    itemById.set(id, item)
    orderByItem.set(item, orderByItem.size)
    reachesDown ||= top > 0
    const lane = mode === 'rows' ? 0 : left
    const buckets = lanesByLeft.get(lane)
    if (buckets) appendToBucket(buckets, top, bottom, item)
    else lanesByLeft.set(lane, [{ start: top, end: bottom, items: [item] }])
  }
  const lanes = [...lanesByLeft].sort(([one], [other]) => one - other).map(([, buckets]) => buckets)
  for (const buckets of lanes) buckets.sort((one, other) => one.start - other.start)
  return {
    lanes,
    firstItems: lanes.flatMap((buckets) => buckets.find(({ start }) => start === 0)?.items ?? []),
    hasMultipleRows: mode === 'rows' ? (lanes[0]?.length ?? 0) > 1 : reachesDown,
    itemById,
    orderByItem,
  }
}

/**
 * The items that meet a band, its bounds included. The focused item is among them wherever it lies, so that it
 * never leaves the page and keeps the keyboard.
 */
export function queryVirtualRangeIndex<Item>(
  index: VirtualRangeIndex<Item>,
  start: number,
  end: number,
  focusedId?: string | null,
): Item[] {
  const result: Item[] = []
  if (end > start) {
    for (const buckets of index.lanes) {
      for (let place = firstIntersectingBucket(buckets, start); place < buckets.length; place += 1) {
        const bucket = buckets[place]
        if (!bucket || bucket.start > end) break
        result.push(...bucket.items)
      }
    }
  }
  const focused = focusedId ? index.itemById.get(focusedId) : undefined
  if (focused === undefined || result.includes(focused)) return result
  const order = (item: Item) => index.orderByItem.get(item) ?? 0
  return [...result, focused].sort((one, other) => order(one) - order(other))
}

/**
 * The band to keep drawn: it grows at once, and shrinks at a side only when that side has moved inwards by the
 * retention. The very same record comes back when nothing changes.
 */
export function retainVirtualRange(
  current: VirtualRange,
  next: VirtualRange,
  retention: number,
): VirtualRange {
  if (next.end <= next.start) return current.end === current.start ? current : next
  const overlaps = current.end > next.start && current.start < next.end
  const startMove = next.start - current.start
  const endMove = current.end - next.end
  const start = overlaps && startMove >= 0 && startMove < retention ? current.start : next.start
  const end = overlaps && endMove >= 0 && endMove < retention ? current.end : next.end
  return start === current.start && end === current.end ? current : { start, end }
}

function appendToBucket<Item>(buckets: VirtualRangeBucket<Item>[], start: number, end: number, item: Item) {
  const last = buckets.at(-1)
  if (last?.start === start) {
    last.items.push(item)
    last.end = Math.max(last.end, end)
  } else {
    buckets.push({ start, end, items: [item] })
  }
}

/** Index of the first bucket that ends at the start or after it. */
function firstIntersectingBucket(buckets: readonly VirtualRange[], start: number): number {
  let [low, high] = [0, buckets.length]
  while (low < high) {
    const middle = low + Math.floor((high - low) / 2)
    if ((buckets[middle]?.end ?? 0) < start) low = middle + 1
    else high = middle
  }
  return low
}
