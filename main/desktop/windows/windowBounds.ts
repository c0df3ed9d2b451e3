import type { Bounds, WindowOptions } from '../DesktopShell'

export interface Size {
  readonly width: number
  readonly height: number
}

/** Where a new window lies: in the middle of the screen, and never larger than it. */
export function centerIn(area: Bounds, wanted: Size): Bounds {
  const width = Math.min(wanted.width, area.width)
  const height = Math.min(wanted.height, area.height)
  return {
    x: Math.round(area.x + (area.width - width) / 2),
    y: Math.round(area.y + (area.height - height) / 2),
    width,
    height,
  }
}

/**
 * The size nearest to this one that the window may have. `fixed` is the only size of one that can't be resized. On
 * a screen smaller than the least size, the window fills it: its edges and buttons stay within reach.
 */
export function findAllowedSize(size: Size, options: WindowOptions, fixed: Size, area: Size): Size {
  if (options.isResizable === false) return { width: fixed.width, height: fixed.height }
  return {
    width: Math.max(size.width, Math.min(options.minWidth ?? 0, area.width)),
    height: Math.max(size.height, Math.min(options.minHeight ?? 0, area.height)),
  }
}

export function isSameSize(one: Size, other: Size): boolean {
  return one.width === other.width && one.height === other.height
}
