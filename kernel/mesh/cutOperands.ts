/*
 * Turns chosen faces of a geometry into plain triangle arrays, looking up vertex ids, texture
 * coordinates and colours through one list of corner places.
 */
import type { Geometry } from '../geometry/contracts';
import { cornerCountOf } from '../geometry/layout';

/** Triangles as the boolean workers take them; the material index names the face that each belongs to. */
export interface CutOperand {
  vertices: Float64Array;
  face_indices: Uint32Array;
  material_index: Int32Array;
  uv?: Float32Array;
  color?: Float32Array;
}

const HALVES = [0, 1, 2, 0, 2, 3];

export function toOperand(geometry: Geometry, faceIds: readonly number[], firstName: number): CutOperand {
  const faces = geometry.getFaces();
  const corners: number[] = [];
  for (const face of faceIds) {
    // A triangle gives (3 - 2) * 3 = 3 corners, a quad 6: quad 5 becomes places 20, 21, 22 and 20,
    // 22, 23. Shifting 20 right by 2 gives back face 5, so with firstName 100 its triangles are
    // named 105.
    for (let at = 0; at < (cornerCountOf(faces, face) - 2) * 3; at++) corners.push(face * 4 + HALVES[at]);
  }
  const face_indices = new Uint32Array(corners.length).map((_, at) => faces[corners[at]]);
  // Texture coordinates belong to corner places, colours to vertices, hence the different owners
  // below.
  const gather = (values: Float32Array | null, owners: ArrayLike<number>, width: number) =>
    values
      ? new Float32Array(owners.length * width).map(
          (_, at) => values[owners[Math.floor(at / width)] * width + (at % width)],
        )
      : undefined;
  return {
    vertices: geometry.getVertices().slice(),
    face_indices,
    material_index: new Int32Array(corners.length / 3).map((_, at) => firstName + (corners[at * 3] >> 2)),
    uv: gather(geometry.areFaceUVsUsed() ? geometry.getFaceUVs() : null, corners, 2),
    color: gather(geometry.areVertexColorsUsed() ? geometry.getVertexColors() : null, face_indices, 3),
  };
}
