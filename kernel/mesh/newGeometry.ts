import type { BufferGeometry } from 'three';
import { type LongOperation, runOverIds } from '../base/slices';
import type { Geometry as Solid } from '../geometry/contracts';
import { completeTopology } from '../geometry/drawn/completion';
import { weldForeignTriangles } from '../geometry/drawn/triangleSoup';
import { Geometry } from '../geometry/geometry';

const FACES_PER_SLICE = 20_000;

/** Gives a drawn geometry all that follows from its faces, and box UVs; rejects with false when it is aborted. */
export async function completeWithBoxUVs(geometry: Solid, operation?: LongOperation | null): Promise<void> {
  const giveBoxUVs = () => {
    geometry.setFaceUVsUsed(true);
    geometry.setFaceUVs(new Float32Array(geometry.getFaceAmount() * 8));
    return runOverIds(geometry.getFaceAmount(), FACES_PER_SLICE, (faceIds) => geometry.computeUVs(faceIds, 'Box UV'));
  };
  for (const step of [() => completeTopology(geometry), giveBoxUVs, () => geometry.populateEdges()]) {
    if (operation?.aborting) throw false;
    await step();
  }
}

/** A geometry for the scene out of triangles that a module answers, with box UVs. */
export async function geometryOfTriangles(
  triangles: BufferGeometry,
  isSmooth: boolean,
  operation?: LongOperation | null,
): Promise<Solid> {
  const geometry = new Geometry();
  geometry._smoothRendering = isSmooth;
  await weldForeignTriangles(geometry, triangles);
  await completeWithBoxUVs(geometry, operation);
  return geometry;
}
