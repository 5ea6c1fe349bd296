import { hooks } from '../../base/hooks';
import type { Geometry } from '../geometry';
import { type LoadedObjectPackage, readNumbers } from './objectPackage';

/** Which faces of a package can be used, with their corners. */
function readFaces(corners: ArrayLike<number>, vertices: Float64Array): { faces: Int32Array; kept: Uint32Array } {
  const count = Math.floor(corners.length / 4);
  const faces = new Int32Array(count * 4);
  const kept = new Uint32Array(count);
  let amount = 0;
  const isVertex = (id: number) =>
    id >= 0 &&
    id * 3 < vertices.length &&
    Number.isFinite(vertices[id * 3] + vertices[id * 3 + 1] + vertices[id * 3 + 2]);
  for (let face = 0; face < count; face++) {
    const d = corners[face * 4 + 3];
    let isWhole = d < 0 || isVertex(d);
    for (let corner = face * 4; corner < face * 4 + 3; corner++) isWhole &&= isVertex(corners[corner]);
    if (!isWhole) continue;
    for (let corner = 0; corner < 4; corner++) faces[amount * 4 + corner] = corners[face * 4 + corner];
    if (d < 0) faces[amount * 4 + 3] = -1;
    kept[amount++] = face;
  }
  return { faces: faces.slice(0, amount * 4), kept: kept.slice(0, amount) };
}

type Numbers = Uint32Array | Uint8Array | Float32Array;

/** The values of the faces that were kept; nothing when the package has none or too few. */
function pickPerFace<Kind extends Numbers>(
  values: ArrayLike<number> | undefined,
  perFace: number,
  kept: Uint32Array,
  Kind: new (length: number) => Kind,
): Kind | null {
  const last = kept.length > 0 ? kept[kept.length - 1] + 1 : 0;
  if (!values || values.length === 0 || values.length < last * perFace) return null;
  const picked = new Kind(kept.length * perFace);
  for (let face = 0; face < kept.length; face++) {
    for (let at = 0; at < perFace; at++) picked[face * perFace + at] = values[kept[face] * perFace + at];
  }
  return picked;
}

/** Takes over vertices; colours only when there is one for each. */
export function readVertices(geometry: Geometry, source: LoadedObjectPackage, withColors: boolean): void {
  const vertices = Float64Array.from(readNumbers(source, 'vertices') ?? []);
  geometry.setVertices(vertices.slice(0, vertices.length - (vertices.length % 3)));
  const colors = withColors ? readNumbers(source, 'vertexColors') : undefined;
  if (!colors || colors.length === 0 || colors.length !== geometry.getVertices().length) return;
  geometry.setVertexColorsUsed(true);
  geometry.setVertexColors(Float32Array.from(colors));
}

/** Takes over faces with all that belongs to them. Files come from other people: broken faces are left out. */
export function readFaceData(geometry: Geometry, source: LoadedObjectPackage): void {
  const corners = readNumbers(source, 'faces') ?? [];
  const vertices = geometry.getVertices();
  const { faces, kept } = readFaces(corners, vertices);
  const lost = Math.floor(corners.length / 4) - kept.length;
  if (lost > 0) hooks.reportWarning(`Left out ${lost} faces of a stored object that name missing vertices.`);
  for (let at = 0; at < vertices.length; at++) if (!Number.isFinite(vertices[at])) vertices[at] = 0;
  geometry.setFaces(faces);
  geometry._hasOnlyTriangles = faces.every((id, at) => at % 4 !== 3 || id < 0);
  geometry.setFacePolygonsAndGroups(pickPerFace(readNumbers(source, 'facePolygonsAndGroups'), 2, kept, Uint32Array));
  const slots = pickPerFace(readNumbers(source, 'faceTextures'), 1, kept, Uint8Array);
  geometry.setFaceTexturesUsed(slots !== null);
  geometry.setFaceTextures(slots);
  const uvs = pickPerFace(readNumbers(source, 'faceUVs'), 8, kept, Float32Array);
  geometry.setFaceUVsUsed(uvs !== null);
  geometry.setFaceUVs(uvs);
}
