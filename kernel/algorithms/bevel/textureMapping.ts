import { Triangle, Vector3 } from 'three';
import type { Geometry } from '../../geometry/contracts';
import { cornersOfFace, readVertex } from '../../geometry/meshElements';

export type TextureMapping = (place: Vector3) => [u: number, v: number];

/** Three corners that span the face: in a quad that was pressed into a triangle, the first three may lie in a line. */
function findSpanningCorners(geometry: Geometry, face: number): number[] {
  const [a, b, c, d] = Array.from(cornersOfFace(geometry, face), (vertex) => readVertex(geometry, vertex));
  const isPressed = d && new Triangle(a, b, c).getArea() < new Triangle(a, c, d).getArea() / 1000;
  return isPressed ? [0, 2, 3] : [0, 1, 2];
}

/** The mapping of a face, carried on over its plane: new corners keep the picture where it was. */
export function mapTexture(geometry: Geometry, face: number): TextureMapping {
  const [faces, uvs] = [geometry.getFaces(), geometry.getFaceUVs() ?? []];
  const corners = findSpanningCorners(geometry, face);
  const [a, b, c] = corners.map((corner) => readVertex(geometry, faces[face * 4 + corner]));
  const [along, across] = [b.sub(a), c.sub(a)];
  const normal = new Vector3().crossVectors(along, across);
  const area = normal.lengthSq();
  const [toAlong, toAcross] = [new Vector3().crossVectors(across, normal), new Vector3().crossVectors(normal, along)];
  const uv = (at: number, axis: number) => uvs[face * 8 + corners[at] * 2 + axis] ?? 0;
  return (place) => {
    const offset = new Vector3().subVectors(place, a);
    const [s, t] = area > 0 ? [offset.dot(toAlong) / area, offset.dot(toAcross) / area] : [0, 0];
    const at = (axis: number) => uv(0, axis) + s * (uv(1, axis) - uv(0, axis)) + t * (uv(2, axis) - uv(0, axis));
    return [at(0), at(1)];
  };
}
