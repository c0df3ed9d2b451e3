import { invert, type Matrix, multiply } from './matrix'
import type { PartPicture } from './PartPicture'
import type { Mesh } from './Skeleton'

type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

/** Pixels by which triangles reach into each other, else hairlines show between them. */
const OVERLAP = 1.5
/** Pixels by which a corner may miss its place when neighbours are filled in one go. */
const TOLERANCE = 0.2

/** Neighbours that lie alike. Most meshes are hardly bent, and consist of a few pieces. */
interface Piece {
  /** From the picture to the canvas. */
  readonly matrix: Matrix
  /** x and y of three corners, three more, and so on. */
  readonly corners: number[]
}

/** For each canvas another one on which translucent meshes are put together. */
const layers = new WeakMap<object, OffscreenCanvasRenderingContext2D>()

/** `vertices` are pixels of the canvas. */
export function drawMesh(
  context: Context,
  mesh: Mesh,
  picture: PartPicture,
  image: OffscreenCanvas,
  vertices: Float64Array,
): void {
  const pattern = picture.getPattern(context, image)
  const pieces = getPieces(mesh, picture, vertices)
  if (!pattern) return
  const isWhole = pieces.length < 2 || context.globalAlpha === 1
  const layer = isWhole ? undefined : getLayer(context)
  if (!layer) {
    fillPieces(context, pieces, pattern)
    return
  }
  // Where pieces reach into each other, a translucent one would show twice.
  const { width, height } = layer.canvas
  layer.resetTransform()
  layer.clearRect(0, 0, width, height)
  fillPieces(layer, pieces, pattern)
  context.resetTransform()
  context.drawImage(layer.canvas, 0, 0)
}

function getLayer({ canvas }: Context): OffscreenCanvasRenderingContext2D | undefined {
  const known = layers.get(canvas)
  if (known?.canvas.width === canvas.width && known.canvas.height === canvas.height) return known
  const layer = new OffscreenCanvas(canvas.width, canvas.height).getContext('2d') ?? undefined
  if (layer) layers.set(canvas, layer)
  return layer
}

function fillPieces(context: Context, pieces: readonly Piece[], pattern: CanvasPattern): void {
  context.fillStyle = pattern
  for (const { matrix, corners } of pieces) {
    context.resetTransform()
    context.beginPath()
    for (let place = 0; place < corners.length; place += 6) addTriangle(context, corners, place)
    // The path stays where it is; only its filling follows the picture.
    context.setTransform(matrix.a, matrix.b, matrix.c, matrix.d, matrix.e, matrix.f)
    context.fill()
  }
}

function addTriangle(context: Context, corners: readonly number[], place: number): void {
  const [x1 = 0, y1 = 0, x2 = 0, y2 = 0, x3 = 0, y3 = 0] = corners.slice(place, place + 6)
  const [x, y] = [(x1 + x2 + x3) / 3, (y1 + y2 + y3) / 3]
  const add = (cornerX: number, cornerY: number, draw: 'moveTo' | 'lineTo') => {
    const factor = 1 + OVERLAP / (Math.hypot(cornerX - x, cornerY - y) || 1)
    context[draw](x + (cornerX - x) * factor, y + (cornerY - y) * factor)
  }
  // All the same way round, else they would cut each other out.
  const isClockwise = (x2 - x1) * (y3 - y1) > (x3 - x1) * (y2 - y1)
  add(x1, y1, 'moveTo')
  add(isClockwise ? x2 : x3, isClockwise ? y2 : y3, 'lineTo')
  add(isClockwise ? x3 : x2, isClockwise ? y3 : y2, 'lineTo')
  context.closePath()
}

function getPieces({ triangles, uvs }: Mesh, { region }: PartPicture, vertices: Float64Array): Piece[] {
  const pieces: Piece[] = []
  let piece: Piece | undefined
  for (let place = 0; place < triangles.length; place += 3) {
    const corners: number[] = []
    const sources: number[] = []
    for (const vertex of triangles.slice(place, place + 3)) {
      corners.push(vertices[2 * vertex] ?? 0, vertices[2 * vertex + 1] ?? 0)
      sources.push(
        (uvs[2 * vertex] ?? 0) * region.originalWidth - region.left,
        (uvs[2 * vertex + 1] ?? 0) * region.originalHeight - region.top,
      )
    }
    if (!piece || !fits(piece.matrix, sources, corners)) {
      const source = spanTriangle(sources)
      // Its picture has no area.
      if (source.a * source.d === source.b * source.c) continue
      piece = { matrix: multiply(spanTriangle(corners), invert(source)), corners: [] }
      pieces.push(piece)
    }
    piece.corners.push(...corners)
  }
  return pieces
}

/** Leads from the corners (0, 0), (1, 0) and (0, 1) to those of a triangle. */
function spanTriangle([x1 = 0, y1 = 0, x2 = 0, y2 = 0, x3 = 0, y3 = 0]: readonly number[]): Matrix {
  return { a: x2 - x1, b: y2 - y1, c: x3 - x1, d: y3 - y1, e: x1, f: y1 }
}

function fits({ a, b, c, d, e, f }: Matrix, sources: readonly number[], corners: readonly number[]): boolean {
  for (let place = 0; place < 6; place += 2) {
    const [x = 0, y = 0] = [sources[place], sources[place + 1]]
    const missX = a * x + c * y + e - (corners[place] ?? 0)
    const missY = b * x + d * y + f - (corners[place + 1] ?? 0)
    if (Math.abs(missX) > TOLERANCE || Math.abs(missY) > TOLERANCE) return false
  }
  return true
}
