import type { BufferGeometry } from 'three';
import type { LongOperation } from '../base/slices';
import type { Geometry as Solid } from '../geometry/contracts';
import { completeTopologyWithUVs } from '../geometry/drawn/completion';
import { weldForeignTriangles } from '../geometry/drawn/triangleSoup';
import { Geometry } from '../geometry/geometry';

/** Gives a drawn geometry all that follows from its faces, and box UVs; rejects with false when it is aborted. */
export async function completeWithBoxUVs(geometry: Solid, operation?: LongOperation | null): Promise<void> {
  for (const step of [() => completeTopologyWithUVs(geometry), () => geometry.populateEdges()]) {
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
