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
  end: number
  readonly items: Item[]
  /** Place of the first item in the collection; the others follow it. */
  readonly firstOrder: number
}

/** Answers quickly which items of a long laid-out collection meet a band of it. Built anew when items move. */
export interface VirtualRangeIndex<Item> {
  /** Lists of buckets by rising start: a single one for rows, one for each column of a masonry from left to right. */
  readonly lanes: readonly (readonly VirtualRangeBucket<Item>[])[]
  /** The items at the very top. */
  readonly firstItems: readonly Item[]
  readonly hasMultipleRows: boolean
  readonly items: readonly Item[]
  /** Place of an item in the collection, by its identifier. */
  readonly findOrder: (id: string) => number | undefined
}

export function buildVirtualRangeIndex<Item>(
  items: readonly Item[],
  mode: 'rows' | 'columns',
  getPosition: (item: Item) => VirtualRangePosition,
): VirtualRangeIndex<Item> {
  const lanesByLeft = new Map<number, VirtualRangeBucket<Item>[]>()
  // Made when an item is first asked for: most indexes of a long collection are replaced before that.
  let orderById: Map<string, number> | undefined
  let reachesDown = false
  items.forEach((item, order) => {
    const { left, top, bottom } = getPosition(item)
    reachesDown ||= top > 0
    const lane = mode === 'rows' ? 0 : left
    const buckets = lanesByLeft.get(lane)
    if (!buckets) {
      lanesByLeft.set(lane, [{ start: top, end: bottom, items: [item], firstOrder: order }])
      return
    }
    const last = buckets.at(-1)
    if (last?.start === top) {
      last.items.push(item)
      last.end = Math.max(last.end, bottom)
    } else {
      buckets.push({ start: top, end: bottom, items: [item], firstOrder: order })
    }
  })
  const lanes = [...lanesByLeft].sort(([one], [other]) => one - other).map(([, buckets]) => buckets)
  for (const buckets of lanes) buckets.sort((one, other) => one.start - other.start)
  return {
    lanes,
    firstItems: lanes.flatMap((buckets) => buckets.find(({ start }) => start === 0)?.items ?? []),
    hasMultipleRows: mode === 'rows' ? (lanes[0]?.length ?? 0) > 1 : reachesDown,
    items,
    findOrder: (id) => {
      orderById ??= new Map(items.map((item, order) => [getPosition(item).id, order]))
      return orderById.get(id)
    },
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
  const found = new Map<number, Item>()
  for (const buckets of end > start ? index.lanes : []) {
    for (let place = firstIntersectingBucket(buckets, start); place < buckets.length; place += 1) {
      const bucket = buckets[place]
      if (!bucket || bucket.start > end) break
      for (const [offset, item] of bucket.items.entries()) found.set(bucket.firstOrder + offset, item)
    }
  }
  const focusedOrder = focusedId ? index.findOrder(focusedId) : undefined
  if (focusedOrder === undefined || found.has(focusedOrder)) return [...found.values()]
  found.set(focusedOrder, index.items[focusedOrder] as Item)
  return [...found].sort(([one], [other]) => one - other).map(([, item]) => item)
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
