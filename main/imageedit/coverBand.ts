import {
  GRAIN_SIZE,
  GRAIN_TILE_SIZE,
  type Grain,
  makeGrainTile,
  type SoftLight,
  VIGNETTE_RADIUS,
  type Vignette,
} from '../../contracts/imageedit/pictureEffects'
import type { SharedPixels } from './PictureEdit'
import { stretchRows } from './stretchRows'

/** What lies on a picture, in this order. */
export interface PictureCover {
  readonly softLight: SoftLight | null
  /** A small blurred copy of the picture, for the soft light. */
  readonly blurred: SharedPixels | null
  readonly vignette: Vignette | null
  readonly grain: Grain | null
}

/** Steps of the squared distance from the vignette's centre to its ellipse. */
const VIGNETTE_STEPS = 4096
/** The corners lie beyond the ellipse. */
const FARTHEST_STEP = Math.ceil((2 * VIGNETTE_STEPS * 0.5 ** 2) / VIGNETTE_RADIUS ** 2)

/**
 * Lays soft light, vignette and grain on some rows of a picture. What is missing is laid on as well, with no effect:
 * asking at each pixel would take longer.
 */
export function coverBand(
  picture: SharedPixels,
  firstRow: number,
  lastRow: number,
  cover: PictureCover,
): void {
  const { data, width, height, channels } = picture
  const readLight = cover.blurred ? stretchLight(cover.blurred, picture) : () => noLight
  const readGrain = cover.grain ? stretchGrain(picture) : () => noGrain
  const noLight = new Float32Array(width * 3)
  const noGrain = new Float32Array(width).fill(128)
  const grainBlends = makeGrainBlends(cover.grain?.opacity ?? 0)
  const { blurredShare = 0, whiteShare = 0 } = cover.softLight ?? {}
  const lightShare = blurredShare * (1 - whiteShare)
  const ownShare = (1 - blurredShare) * (1 - whiteShare)
  const white = 255 * whiteShare
  const shade = cover.vignette?.shade === 'white' ? 255 : 0
  const shadeShares = listShadeShares(cover.vignette)

  for (let row = firstRow; row < lastRow; row++) {
    const light = readLight(row)
    const grains = readGrain(row)
    const fromMiddleY = ((row + 0.5) / height - 0.5) / VIGNETTE_RADIUS
    let place = row * width * channels
    for (let column = 0; column < width; column++) {
      const fromMiddleX = ((column + 0.5) / width - 0.5) / VIGNETTE_RADIUS
      const distance = fromMiddleX * fromMiddleX + fromMiddleY * fromMiddleY
      const shadeShare = shadeShares[(distance * VIGNETTE_STEPS) | 0] as number
      const clear = 1 - shadeShare
      const added = white * clear + shade * shadeShare + 0.5
      const grain = (((grains[column] as number) + 0.5) | 0) << 8
      const lightPlace = column * 3
      for (let channel = 0; channel < 3; channel++) {
        const value = (data[place + channel] as number) * ownShare
        const lit = value + (light[lightPlace + channel] as number) * lightShare
        data[place + channel] = grainBlends[grain + ((lit * clear + added) | 0)] as number
      }
      place += channels
    }
  }
}

function stretchLight(blurred: SharedPixels, { width, height }: SharedPixels) {
  const [stepX, stepY] = [blurred.width / width, blurred.height / height]
  return stretchRows(blurred, { width, stepX, stepY, repeats: false })
}

function stretchGrain({ width, height }: SharedPixels) {
  const size = GRAIN_TILE_SIZE
  const step = 1 / (Math.min(width, height) * GRAIN_SIZE)
  const tile = { data: makeGrainTile(), width: size, height: size, channels: 1 }
  return stretchRows(tile, { width, stepX: step, stepY: step, repeats: true })
}

function listShadeShares(vignette: Vignette | null): Float32Array {
  const stops = vignette?.stops ?? []
  return Float32Array.from({ length: FARTHEST_STEP + 1 }, (_, step) => {
    const distance = Math.sqrt(step / VIGNETTE_STEPS)
    const next = stops.findIndex(({ at }) => at >= distance)
    const [before, after] = [stops.at(next - 1), stops.at(next)]
    // Before the first stop, or behind the last one.
    if (!before || !after || next <= 0) return after?.opacity ?? 0
    const share = (distance - before.at) / (after.at - before.at)
    return before.opacity + (after.opacity - before.opacity) * share
  })
}

/** What each grain (row) makes of each level: the blending that CSS calls "soft-light". */
function makeGrainBlends(opacity: number): Uint8Array {
  return Uint8Array.from({ length: 256 * 256 }, (_, place) => {
    const level = (place % 256) / 255
    const grain = Math.floor(place / 256) / 255
    const blended = blendSoftLight(level, grain)
    return Math.round((level + (blended - level) * opacity) * 255)
  })
}

function blendSoftLight(below: number, above: number): number {
  if (above <= 0.5) return below - (1 - 2 * above) * below * (1 - below)
  const lightest = below <= 0.25 ? ((16 * below - 12) * below + 4) * below : Math.sqrt(below)
  return below + (2 * above - 1) * (lightest - below)
}
