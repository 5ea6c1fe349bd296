import { Triangle, Vector3 } from 'three';
import type { TracedTriangles, Triangles } from './triangles';

/** An operand with some numbers, such as texture coordinates, for each corner of each triangle; without them, zeros. */
interface ValuedTriangles extends Triangles {
  values: ArrayLike<number> | undefined;
}

const source = new Triangle();
const point = new Vector3();
const weights = new Vector3();

/** The `width` numbers at each corner of a boolean's result: what its source triangle has at that place. */
export function carryCornerValues(result: TracedTriangles, a: ValuedTriangles, b: ValuedTriangles, width: number) {
  const carried = new Float32Array(result.triangles.length * width);
  for (let triangle = 0; triangle < result.sources.length; triangle++) {
    const place = result.sources[triangle] * 3;
    const { positions, triangles, values } = place < a.triangles.length ? a : b;
    const first = place < a.triangles.length ? place : place - a.triangles.length;
    if (!values) continue;
    source.a.fromArray(positions, triangles[first] * 3);
    source.b.fromArray(positions, triangles[first + 1] * 3);
    source.c.fromArray(positions, triangles[first + 2] * 3);
    for (let corner = triangle * 3; corner < triangle * 3 + 3; corner++) {
      point.fromArray(result.positions, result.triangles[corner] * 3);
      if (!source.getBarycoord(point, weights)) weights.set(1, 0, 0);
      for (let part = 0; part < width; part++) {
        const at = first * width + part;
        carried[corner * width + part] =
          values[at] * weights.x + values[at + width] * weights.y + values[at + 2 * width] * weights.z;
      }
    }
  }
  return carried;
}
