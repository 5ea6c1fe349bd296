import { copyInSlices } from '../../../kernel/base/arrays';
import type { LongOperation } from '../../../kernel/base/slices';
import type { Geometry } from '../../../kernel/geometry/contracts';
import { overlapsOtherFaces } from '../../../kernel/region/extrusion/overlaps';
import { findSeparateParts } from '../../../kernel/region/extrusion/separateParts';
import { buildPickTree } from '../../scene/pickTreeBuilding';
import type { OverlapRequest } from '../../worker/faceOverlaps';

/** Fewer are searched sooner than workers have their copies. */
const FACES_PER_WORKER = 30_000;
const MOST_WORKERS = 4;
const ABORT_CHECK = 100;

/** Some cores are left to the page and to what it shows. */
const countWorkers = (faces: number) =>
  typeof Worker === 'undefined'
    ? 0
    : Math.min(MOST_WORKERS, Math.floor(navigator.hardwareConcurrency / 2), Math.floor(faces / FACES_PER_WORKER));

async function copyRequest(geometry: Geometry, faceIds: readonly number[]): Promise<OverlapRequest> {
  return {
    vertices: await copyInSlices(geometry.getVertices()),
    faces: await copyInSlices(geometry.getFaces()),
    faceTriangles: await copyInSlices(geometry.getFaceTriangles()),
    positions: await copyInSlices(geometry.getPositions()),
    parts: findSeparateParts(geometry),
    faceIds: Uint32Array.from(faceIds),
  };
}

function askWorker(worker: Worker, geometry: Geometry, faceIds: readonly number[]): Promise<boolean> {
  return new Promise((resolve, reject) => {
    worker.onmessage = ({ data }: MessageEvent<boolean>) => resolve(data);
    worker.onerror = (event) => {
      event.preventDefault();
      reject(new Error(event.message || 'The worker for crossing faces failed.'));
    };
    // The worker may break while the arrays are still being copied.
    copyRequest(geometry, faceIds).then((request) => {
      const buffers = Object.values(request).flatMap((values) => values?.buffer ?? []);
      worker.postMessage(request, buffers);
    }, reject);
  });
}

/** Ends with the first worker that finds something, or with all; false when aborted. */
async function searchInWorkers(
  workers: readonly Worker[],
  geometry: Geometry,
  faceIds: readonly number[],
  operation?: LongOperation,
): Promise<boolean> {
  const share = Math.ceil(faceIds.length / workers.length);
  let watch: ReturnType<typeof setInterval> | undefined;
  try {
    return await new Promise((resolve, reject) => {
      watch = setInterval(() => operation?.aborting && resolve(false), ABORT_CHECK);
      const searches = workers.map(async (worker, place) => {
        const isFound = await askWorker(worker, geometry, faceIds.slice(place * share, (place + 1) * share));
        if (isFound) resolve(true);
      });
      Promise.all(searches).then(() => resolve(false), reject);
    });
  } finally {
    clearInterval(watch);
  }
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
    const isFound = await searchInWorkers(workers, geometry, faceIds, operation);
    // The pointer needs it next.
    if (!isFound) void buildPickTree(geometry);
    return isFound;
  } catch (error) {
    globalThis.reportAppWarning('Crossing faces are searched in the page', error);
    return overlapsOtherFaces(geometry, faceIds, operation);
  } finally {
    for (const worker of workers) worker.terminate();
  }
}
