import { Vector3 } from 'three';
import type { Geometry } from '../../geometry/contracts';

export type TextureMapping = (place: Vector3) => [u: number, v: number];

/** The mapping of a face, carried on over its plane: new corners keep the picture where it was. */
export function mapTexture(geometry: Geometry, face: number): TextureMapping {
  const [vertices, faces, uvs] = [geometry.getVertices(), geometry.getFaces(), geometry.getFaceUVs() ?? []];
  const [a, b, c] = [0, 1, 2].map((corner) => new Vector3().fromArray(vertices, faces[face * 4 + corner] * 3));
  const [along, across] = [b.sub(a), c.sub(a)];
  const normal = new Vector3().crossVectors(along, across);
  const area = normal.lengthSq();
  const [toAlong, toAcross] = [new Vector3().crossVectors(across, normal), new Vector3().crossVectors(normal, along)];
  const uv = (corner: number, axis: number) => uvs[face * 8 + corner * 2 + axis] ?? 0;
  return (place) => {
    const offset = new Vector3().subVectors(place, a);
    const [s, t] = area > 0 ? [offset.dot(toAlong) / area, offset.dot(toAcross) / area] : [0, 0];
    const at = (axis: number) => uv(0, axis) + s * (uv(1, axis) - uv(0, axis)) + t * (uv(2, axis) - uv(0, axis));
    return [at(0), at(1)];
  };
}
