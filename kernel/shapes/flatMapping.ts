import { Vector3 } from 'three';

const UPWARDS = 0.99;
const [a, b, c] = [new Vector3(), new Vector3(), new Vector3()];
const normal = new Vector3();
const right = new Vector3();
const up = new Vector3();

/** Twice the area of the first triangle of a face in space, with `normal` set; none for one without extent. */
function measureFace(vertices: ArrayLike<number>, faces: ArrayLike<number>, face: number): number {
  a.fromArray(vertices as number[], faces[face * 4] * 3);
  b.fromArray(vertices as number[], faces[face * 4 + 1] * 3).sub(a);
  c.fromArray(vertices as number[], faces[face * 4 + 2] * 3).sub(a);
  const area = normal.crossVectors(b, c).length();
  normal.normalize();
  return area;
}

function measureUvs(uvs: ArrayLike<number>, face: number): number {
  const [u, v, u1, v1, u2, v2] = Array.from({ length: 6 }, (_, at) => uvs[face * 8 + at]);
  return Math.abs((u1 - u) * (v2 - v) - (u2 - u) * (v1 - v));
}

/**
 * Gives the listed faces the coordinates of a picture that lies flat on them, as large as it is on the other faces.
 * Faces in one plane continue each other.
 */
export function layFlat(
  uvs: Float32Array,
  vertices: ArrayLike<number>,
  faces: ArrayLike<number>,
  flatFaces: ReadonlySet<number>,
): void {
  let [area, pictureArea] = [0, 0];
  for (let face = 0; face < faces.length / 4; face++) {
    if (flatFaces.has(face)) continue;
    area += measureFace(vertices, faces, face);
    pictureArea += measureUvs(uvs, face);
  }
  const scale = area > 0 ? Math.sqrt(pictureArea / area) : 0;
  for (const face of flatFaces) {
    measureFace(vertices, faces, face);
    up.set(0, 1, 0);
    if (Math.abs(normal.y) > UPWARDS) up.set(0, 0, -Math.sign(normal.y));
    right.crossVectors(up, normal).normalize();
    up.crossVectors(normal, right);
    for (let corner = 0; corner < 4; corner++) {
      const vertex = faces[face * 4 + corner];
      if (vertex < 0) continue;
      a.fromArray(vertices as number[], vertex * 3);
      uvs[face * 8 + corner * 2] = a.dot(right) * scale;
      uvs[face * 8 + corner * 2 + 1] = a.dot(up) * scale;
    }
  }
}
