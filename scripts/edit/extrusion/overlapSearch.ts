import { copyInSlices } from '../../../kernel/base/arrays';
import { askWorker, type WorkerRequest, withSignal } from '../../../kernel/base/askWorker';
import type { LongOperation } from '../../../kernel/base/slices';
import type { Geometry } from '../../../kernel/geometry/contracts';
import { overlapsOtherFaces } from '../../../kernel/region/extrusion/overlaps';
import { findSeparateParts } from '../../../kernel/region/extrusion/separateParts';
import { buildPickTree } from '../../scene/pickTreeBuilding';
import type { OverlapRequest } from '../../worker/faceOverlaps';

/** Fewer are searched sooner than workers have their copies. */
const FACES_PER_WORKER = 30_000;
const MOST_WORKERS = 4;

/** Some cores are left to the page and to what it shows. */
const countWorkers = (faces: number) =>
  typeof Worker === 'undefined'
    ? 0
    : Math.min(MOST_WORKERS, Math.floor(navigator.hardwareConcurrency / 2), Math.floor(faces / FACES_PER_WORKER));

async function makeRequest(geometry: Geometry, faceIds: readonly number[]): Promise<WorkerRequest> {
  const message: OverlapRequest = {
    vertices: await copyInSlices(geometry.getVertices()),
    faces: await copyInSlices(geometry.getFaces()),
    faceTriangles: await copyInSlices(geometry.getFaceTriangles()),
    positions: await copyInSlices(geometry.getPositions()),
    parts: findSeparateParts(geometry),
    faceIds: Uint32Array.from(faceIds),
  };
  return { message, transfer: Object.values(message).flatMap((values) => values?.buffer ?? []) };
}

/** Ends with the first worker that finds something, or with all. */
function searchInWorkers(
  workers: readonly Worker[],
  geometry: Geometry,
  faceIds: readonly number[],
  signal: AbortSignal,
): Promise<boolean> {
  const share = Math.ceil(faceIds.length / workers.length);
  return new Promise((resolve, reject) => {
    const searches = workers.map(async (worker, place) => {
      const request = makeRequest(geometry, faceIds.slice(place * share, (place + 1) * share));
      if (await askWorker<boolean>(worker, request, { signal })) resolve(true);
    });
    Promise.all(searches).then(() => resolve(false), reject);
  });
}

/** Whether one of the faces passes through another face of the mesh; many are searched on several threads. */
export async function crossesItself(
  geometry: Geometry,
  faceIds: readonly number[],
  operation?: LongOperation,
): Promise<boolean> {
  const amount = countWorkers(faceIds.length);
  if (amount < 2) return overlapsOtherFaces(geometry, faceIds, operation);
  const workers = Array.from(
    { length: amount },
    () => new Worker(new URL('../../worker/faceOverlaps.ts', import.meta.url), { type: 'module' }),
  );
  try {
    const isFound = await withSignal(operation, (signal) => searchInWorkers(workers, geometry, faceIds, signal));
    // The pointer needs it next.
    if (!isFound) void buildPickTree(geometry);
    return isFound;
  } catch (error) {
    if (operation?.aborting) return false;
    globalThis.reportAppWarning('Crossing faces are searched in the page', error);
    return overlapsOtherFaces(geometry, faceIds, operation);
  }
}
