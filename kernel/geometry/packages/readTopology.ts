import { hooks } from '../../base/hooks';
import { countUp } from '../../base/sorting';
import type { Geometry } from '../geometry';
import { type LoadedObjectPackage, type NumberArrayClass, takeNumbers } from './objectPackage';

/** Sets coordinates that are no numbers to 0 and answers the vertices that had some. */
function findBrokenVertices(vertices: Float64Array): Set<number> {
  const broken = new Set<number>();
  for (let at = 0; at < vertices.length; at++) {
    if (Number.isFinite(vertices[at])) continue;
    vertices[at] = 0;
    broken.add(Math.floor(at / 3));
  }
  return broken;
}

/** The faces whose corners are all there; null when that is every face. */
function findWholeFaces(faces: Int32Array, vertices: Float64Array): Uint32Array | null {
  const broken = findBrokenVertices(vertices);
  const vertexAmount = vertices.length / 3;
  const count = Math.floor(faces.length / 4);
  const isVertex = (id: number) => id >= 0 && id < vertexAmount && !(broken.size > 0 && broken.has(id));
  const isWhole = (face: number) => {
    const at = face * 4;
    if (faces[at + 3] < 0) faces[at + 3] = -1;
    const hasLast = faces[at + 3] < 0 || isVertex(faces[at + 3]);
    return hasLast && isVertex(faces[at]) && isVertex(faces[at + 1]) && isVertex(faces[at + 2]);
  };
  let first = 0;
  while (first < count && isWhole(first)) first++;
  return first === count ? null : countUp(count).filter((face) => face < first || isWhole(face));
}

export function hasQuads(faces: Int32Array): boolean {
  for (let at = 3; at < faces.length; at += 4) if (faces[at] >= 0) return true;
  return false;
}

/** Takes over vertices; colours only when there is one for each. */
export function readVertices(geometry: Geometry, source: LoadedObjectPackage, withColors: boolean): void {
  const vertices = takeNumbers(source, 'vertices', Float64Array) ?? new Float64Array();
  const spare = vertices.length % 3;
  geometry.setVertices(spare > 0 ? vertices.slice(0, -spare) : vertices);
  const colors = withColors ? takeNumbers(source, 'vertexColors', Float32Array) : undefined;
  if (!colors || colors.length === 0 || colors.length !== geometry.getVertices().length) return;
  geometry.setVertexColorsUsed(true);
  geometry.setVertexColors(colors);
}

/** Takes over faces with all that belongs to them. Files come from other people: broken faces are left out. */
export function readFaceData(geometry: Geometry, source: LoadedObjectPackage): void {
  const stored = takeNumbers(source, 'faces', Int32Array) ?? new Int32Array();
  const count = Math.floor(stored.length / 4);
  const whole = findWholeFaces(stored, geometry.getVertices());
  if (whole) {
    hooks.reportWarning(`Left out ${count - whole.length} faces of a stored object that name missing vertices.`);
  }

  /** The values of the whole faces; nothing when the package has none or too few. */
  const pick = <Kind extends Int32Array | Uint32Array | Uint8Array | Float32Array>(
    values: Kind | undefined,
    perFace: number,
    Numbers: NumberArrayClass<Kind>,
  ): Kind | null => {
    if (!values || values.length === 0 || values.length < count * perFace) return null;
    if (!whole) return values.length === count * perFace ? values : (values.slice(0, count * perFace) as Kind);
    const picked = new Numbers(whole.length * perFace);
    for (let face = 0; face < whole.length; face++) {
      for (let at = 0; at < perFace; at++) picked[face * perFace + at] = values[whole[face] * perFace + at];
    }
    return picked;
  };

  const faces = pick(stored, 4, Int32Array) ?? new Int32Array();
  geometry.setFaces(faces);
  geometry._hasOnlyTriangles = !hasQuads(faces);
  geometry.setFacePolygonsAndGroups(pick(takeNumbers(source, 'facePolygonsAndGroups', Uint32Array), 2, Uint32Array));
  const slots = pick(takeNumbers(source, 'faceTextures', Uint8Array), 1, Uint8Array);
  geometry.setFaceTexturesUsed(slots !== null);
  geometry.setFaceTextures(slots);
  const uvs = pick(takeNumbers(source, 'faceUVs', Float32Array), 8, Float32Array);
  geometry.setFaceUVsUsed(uvs !== null);
  geometry.setFaceUVs(uvs);
}

/** A face whose material is not there could be neither seen nor picked: it takes the first. */
export function replaceMissingSlots(geometry: Geometry, slotCount: number): void {
  const slots = geometry.getFaceTextures() ?? new Uint8Array();
  let replaced = 0;
  for (let face = 0; face < slots.length; face++) {
    if (slots[face] < slotCount) continue;
    slots[face] = 0;
    replaced++;
  }
  if (replaced > 0) hooks.reportWarning(`${replaced} faces of a stored object name missing materials.`);
}
