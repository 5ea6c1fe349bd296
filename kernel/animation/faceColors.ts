import type { Geometry } from '../geometry/contracts';

const TRIANGLE = 9;

/** The drawn triangles in the order of their faces. Drawing sorts them by material, anew with every change of colour. */
function listTrianglesByFace(geometry: Geometry): Int32Array {
  return geometry
    .getFaceTriangles()
    .subarray(0, geometry.getFaceAmount() * 2)
    .filter((triangle) => triangle >= 0);
}

/** Colours as they are drawn, for a record that outlives the order of the triangles. */
export function sortByFace(geometry: Geometry, drawn: ArrayLike<number>): Float32Array {
  const sorted = Float32Array.from(drawn);
  const triangles = listTrianglesByFace(geometry);
  if (triangles.length * TRIANGLE !== drawn.length) return sorted;
  for (const [place, triangle] of triangles.entries())
    for (let part = 0; part < TRIANGLE; part++) sorted[place * TRIANGLE + part] = drawn[triangle * TRIANGLE + part];
  return sorted;
}

/** Writes recorded colours to where they are drawn now; `change` answers the new value, by its place in the record. */
export function drawByFace(
  geometry: Geometry,
  drawn: { [index: number]: number; readonly length: number },
  change: (place: number, current: number) => number,
): void {
  for (const [place, triangle] of listTrianglesByFace(geometry).entries()) {
    for (let part = 0; part < TRIANGLE; part++) {
      const at = triangle * TRIANGLE + part;
      if (at < drawn.length) drawn[at] = change(place * TRIANGLE + part, drawn[at]);
    }
  }
}
