import { type BufferGeometry, type InstancedMesh, Mesh, type Object3D, Triangle, Vector3 } from 'three'

/** Corners in one picture. Few computers hold a model that has so many of its own. */
const MOST_CORNERS = 2 ** 27
/** Surfaces behind each other, had all of them the size of the model. Even a wood has fewer than a hundred. */
const MOST_LAYERS = 2000
/** More don't make the area of a shape any truer. */
const MOST_MEASURED = 50_000

/**
 * Fails for a model that would hold up the graphics card, and with it every window: a small file can show one shape
 * thousands of times, or many surfaces at one place. The radius is that of the placed model.
 */
export function checkEffort(object: Object3D, radius: number): void {
  const areas = new Map<BufferGeometry, number>()
  const scale = new Vector3()
  let corners = 0
  let area = 0
  object.traverse((part) => {
    if (!(part instanceof Mesh)) return
    const { geometry, count = 1 } = part as InstancedMesh
    corners += count * countCorners(geometry)
    const known = areas.get(geometry) ?? measureArea(geometry)
    areas.set(geometry, known)
    const { x, y, z } = part.getWorldScale(scale)
    area += count * known * Math.max(Math.abs(x * y), Math.abs(y * z), Math.abs(z * x))
  })
  if (corners > MOST_CORNERS || area > MOST_LAYERS * Math.PI * radius ** 2) {
    throw new Error('The model takes too long to draw.')
  }
}

function countCorners({ index, attributes }: BufferGeometry): number {
  return (index ?? attributes.position)?.count ?? 0
}

/** Of all triangles; in large shapes told from some, taken at random. */
function measureArea(geometry: BufferGeometry): number {
  const { index, attributes } = geometry
  const { position } = attributes
  const triangles = Math.floor(countCorners(geometry) / 3)
  if (!position || triangles === 0) return 0
  const triangle = new Triangle()
  const measured = Math.min(triangles, MOST_MEASURED)
  let area = 0
  for (let count = 0; count < measured; count++) {
    const first = 3 * (measured < triangles ? Math.floor(Math.random() * triangles) : count)
    const [a, b, c] = [0, 1, 2].map((corner) => index?.getX(first + corner) ?? first + corner)
    triangle.setFromAttributeAndIndices(position, a ?? 0, b ?? 0, c ?? 0)
    area += triangle.getArea()
  }
  return (area * triangles) / measured
}
