/*
 * Brings two vertices of a mesh together, either into one or until a gap is left between them. The
 * target places are worked out first, from the two old ones. A gap of 0 then leads to a merge,
 * which rewrites the faces around both vertices and compacts the result; another gap moves
 * coordinates and replaces no face.
 */
import { Vector3 } from 'three';
import type { Geometry } from '../geometry/contracts';
import { cornersOfFace } from '../geometry/meshElements';
import { compactMesh } from './compaction';
import { facesAround } from './elements';
import { FaceRewriter } from './faceRewriter';
import type { MeshArrays } from './meshArrays';

export type MoveOption = 'start' | 'end' | 'both';

/**
 * Scratch vector that the next call of `meet` overwrites; the returned places are clones and do
 * not share it.
 */
const way = new Vector3();

/** Where two points end up; with a gap they stop short of each other. */
export function meet(a: Vector3, b: Vector3, moveOption: MoveOption, gap: number): [Vector3, Vector3] {
  // Points from b to a. With a at x = 0, b at x = 10 and a gap of 2, 'start' gives 8 and 10, 'end'
  // 0 and 2, 'both' 4 and 6. Equal points give a zero vector, so the gap has no effect.
  way.subVectors(a, b).normalize();
  if (moveOption === 'start') return [b.clone().addScaledVector(way, gap), b.clone()];
  if (moveOption === 'end') return [a.clone(), a.clone().addScaledVector(way, -gap)];
  const middle = a.clone().lerp(b, 0.5);
  return [middle.clone().addScaledVector(way, gap / 2), middle.clone().addScaledVector(way, -gap / 2)];
}

/** The face without what has become one; nothing when no area is left of it. */
function tidyCorners(corners: readonly number[]): number[] | undefined {
  // The modulo also compares the last corner with the first. A triangle that held both vertices
  // has two corners left and goes.
  const distinct = corners.filter((corner, at) => corner !== corners[(at + 1) % corners.length]);
  return distinct.length > 2 && new Set(distinct).size === distinct.length ? distinct : undefined;
}

/**
 * Sorted, so two faces over the same vertices match whatever their start or winding. Sorting works
 * on a copy and leaves the corner order alone.
 */
const keyOf = (corners: ArrayLike<number>): string =>
  Array.from(corners)
    .sort((a, b) => a - b)
    .join();

/** Makes the second vertex the first, at that place. Nothing when no face would remain. */
function mergeVertices(geometry: Geometry, first: number, second: number, place: Vector3): MeshArrays | undefined {
  const rewriter = new FaceRewriter(geometry);
  const touched = [...new Set([...facesAround(geometry, first), ...facesAround(geometry, second)])];
  const written = new Set<string>();
  for (const face of touched) {
    const corners = tidyCorners(Array.from(cornersOfFace(geometry, face), (id) => (id === second ? first : id)));
    const isKept = corners !== undefined && !written.has(keyOf(corners));
    if (isKept) written.add(keyOf(corners));
    rewriter.replaceFace(face, isKept ? [corners] : []);
  }
  const arrays = rewriter.finish();
  if (arrays.faces.length === 0) return undefined;
  // Written before compacting, while `first` still counts in the old vertex order.
  place.toArray(arrays.vertices, first * 3);
  const candidates = touched.flatMap((face) => [...cornersOfFace(geometry, face)]);
  return compactMesh(arrays, candidates, geometry._groupObject);
}

/** Places are in the object's own space. Without a gap the two vertices become one. */
export function collapseMeshVertices(
  geometry: Geometry,
  first: number,
  second: number,
  moveOption: MoveOption,
  gap: number,
): MeshArrays | undefined {
  const read = (vertex: number) => new Vector3().fromArray(geometry.getVertices(), vertex * 3);
  const [firstPlace, secondPlace] = meet(read(first), read(second), moveOption, gap);
  // At gap 0 both places are equal, so one is enough.
  if (gap === 0) return mergeVertices(geometry, first, second, firstPlace);
  return moveMeshVertices(geometry, [first, firstPlace], [second, secondPlace]);
}

export function moveMeshVertices(geometry: Geometry, ...moved: [vertex: number, place: Vector3][]): MeshArrays {
  const arrays = new FaceRewriter(geometry).finish();
  for (const [vertex, place] of moved) place.toArray(arrays.vertices, vertex * 3);
  return arrays;
}
