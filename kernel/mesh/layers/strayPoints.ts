import { Vector3 } from 'three';
import { type LongOperation, runInSlices } from '../../base/slices';
import { enclosedVolume, volumeOf } from '../../base/solids/enclosed';
import type { Triangles } from '../../base/solids/triangles';
import type { Geometry } from '../../geometry/contracts';
import { SolidSpace } from './solidSpace';
import { neighboursOf } from './vertexNeighbours';

const SLICE = 1000;
/** Of the vertices that went as far as the thickness one in so many is looked at, and around each stray its neighbours. */
const STEP = 4;
/** Of the thickness: more tells of a crease or a thin place. */
const UNUSUAL = 0.02;

const place = new Vector3();
const origin = new Vector3();

/**
 * Where a surface crosses itself, its inner side may lie in the open. There a layer that goes inwards stays on the
 * surface, in place of growing thorns out of the solid.
 */
export async function takeBackStrays(
  source: Geometry,
  mesh: Triangles,
  moved: Float64Array,
  thickness: number,
  operation: LongOperation,
): Promise<void> {
  const { positions, triangles } = mesh;
  const volume = enclosedVolume(mesh);
  if (volume === 0 || volumeOf({ positions: moved, triangles }) / volume >= 1) return;
  const solid = new SolidSpace(mesh);
  const isSeen = new Uint8Array(moved.length / 3);
  const strays: number[] = [];
  const lookAt = (vertex: number) => {
    if (isSeen[vertex] === 0 && solid.isOutside(place.fromArray(moved, vertex * 3))) strays.push(vertex);
    isSeen[vertex] = 1;
  };
  const isUnusual = (vertex: number) => {
    const way = place.fromArray(moved, vertex * 3).distanceTo(origin.fromArray(positions, vertex * 3));
    return Math.abs(way - thickness) > UNUSUAL * thickness;
  };
  const look = (from: number, to: number) => {
    for (let vertex = from; vertex < to; vertex++) if (vertex % STEP === 0 || isUnusual(vertex)) lookAt(vertex);
  };
  await runInSlices(isSeen.length, SLICE, look, operation);
  for (const stray of strays) {
    for (const neighbour of neighboursOf(source, stray)) lookAt(neighbour);
    moved.set(positions.subarray(stray * 3, stray * 3 + 3), stray * 3);
  }
}
