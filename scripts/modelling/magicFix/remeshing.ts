/*
 * Rebuilds a solid's surface through worker modules, either by way of a voxel volume or by dual
 * contouring. Both ways resolve to the same pair, the new triangles and a text about what was
 * lost, and report progress on a scale of 100. The volume way also compares its result with the
 * source and reduces it when it has too many triangles. Merging coplanar faces is a separate step
 * on a scene geometry: neither way starts it or reads the setting for it.
 */
import { BufferAttribute, BufferGeometry } from 'three';
import { Resolution } from '../../../kernel/algorithms/resolution';
import { boxOf, largestExtent } from '../../../kernel/base/solids/triangles';
import { countUp } from '../../../kernel/base/sorting';
import type { Geometry as SceneGeometry } from '../../../kernel/geometry/contracts';
import { Mesh } from '../../../kernel/geometry/mesh';
import { DualContouring } from '../../../libs/dualcon/client';
import { OpenVDB } from '../../../libs/openvdb/client';
import { QEEC } from '../../../libs/qeec/client';
import type { WorkProgress } from '../../tools/longWork';
import { withWorker } from '../../tools/workerWork';
import { describeLoss } from './thinParts';

export type RemeshSettings = {
  detailLevel: number;
  depth: number;
  /** These three count in tenths. */
  scale: number;
  sharpness: number;
  treshold: number;
  removeDisconnected: boolean;
  mergeCoplanarFaces: boolean;
  /** Tutorials name it; the tool alone decides what is computed. */
  mode: 'sharp' | 'smooth' | 'blocks';
};

const MOST_TRIANGLES = 500_000;
const ESTIMATE_INTERVAL = 100;
/** Shares of the progress bar, in percent. */
const VOLUME_SHARE = 30;
const WORKER_SHARE = 90;

/** The modules tell no progress: the bar takes a second for each step of depth to reach `share`. */
async function withEstimate<Result>(progress: WorkProgress, share: number, depth: number, work: Promise<Result>) {
  const start = performance.now();
  // With a share of 30 and a depth of 6, three seconds give 15. After six seconds the bar stands
  // at 30 until the work ends.
  const estimate = () =>
    progress.report(Math.round(share * Math.min(1, (performance.now() - start) / (1000 * depth))), 100);
  const timer = setInterval(estimate, ESTIMATE_INTERVAL);
  // The timer stops on failure too, and the rejection still reaches the caller.
  return work.finally(() => clearInterval(timer));
}

/**
 * Needs more triangles than MOST_TRIANGLES, or the divisor below is zero or negative. From 900,000
 * triangles with 700,000 left, the bar shows 30 + 70 * 200,000 / 400,000 = 65.
 */
function simplify(geometry: BufferGeometry, triangles: number, progress: WorkProgress): Promise<BufferGeometry> {
  return withWorker(progress, new QEEC(), (client) => {
    client.onprogress = (left) =>
      progress.report(
        Math.round(VOLUME_SHARE + ((100 - VOLUME_SHARE) * (triangles - left)) / (triangles - MOST_TRIANGLES)),
        100,
      );
    return client.run({ geometry, target_simplices: MOST_TRIANGLES, optimal_placement: false, normal_check: true });
  });
}

/** The solid as voxels of the given level show it, and what the user should know of the loss. */
export async function remeshThroughVolume(source: SceneGeometry, settings: RemeshSettings, progress: WorkProgress) {
  const vertices = source.getPositions();
  const extent = largestExtent(boxOf(source.getVertices()));
  // Kept as a function of the level because describeLoss runs it again at finer levels. Each run
  // gets a client of its own.
  const remesh = (detailLevel: number) => {
    // Level 50 divides the largest extent into 2 * 52 = 104 voxels. The added 2 keeps the divisor
    // above zero at level 0, which gives four.
    const request = { vertices, triangles: countUp(vertices.length / 3), voxel_size: extent / (2 * (detailLevel + 2)) };
    return withWorker(progress, new OpenVDB(), (client) => client.run(request));
  };
  const result = await withEstimate(progress, VOLUME_SHARE, settings.depth, remesh(settings.detailLevel));
  const geometry = new BufferGeometry()
    .setAttribute('position', new BufferAttribute(result.vertices, 3))
    .setIndex(new BufferAttribute(result.triangles, 1));
  const count = result.triangles.length / 3;
  // Measured before any simplification, so the text speaks of the voxels' loss alone. An empty
  // result gets no text.
  const loss = count > 0 ? await describeLoss(source, result, settings.detailLevel, remesh, progress) : '';
  // Exactly 500,000 triangles pass unchanged.
  if (count > MOST_TRIANGLES) return { triangles: await simplify(geometry, count, progress), loss };
  progress.report(WORKER_SHARE, 100);
  return { triangles: geometry, loss };
}

export async function remeshIntoBlocks(source: SceneGeometry, settings: RemeshSettings, progress: WorkProgress) {
  const { depth, sharpness, scale, treshold, removeDisconnected } = settings;
  const running = withWorker(progress, new DualContouring(), (client) =>
    client.run({
      geometry: source,
      mode: DualContouring.MODE.CENTROID,
      depth,
      sharpness: sharpness / 10,
      scale: scale / 10,
      threshold: treshold / 10,
      use_remove_disconnected: removeDisconnected,
    }),
  );
  const { geometry } = await withEstimate(progress, WORKER_SHARE, depth, running);
  // The work may end before the estimate has reached its share.
  progress.report(WORKER_SHARE, 100);
  return { triangles: geometry, loss: '' };
}

export async function mergeCoplanarFaces(geometry: SceneGeometry, progress: WorkProgress): Promise<SceneGeometry> {
  const mesh = new Mesh(geometry, []);
  const resolution = new Resolution();
  resolution.init([mesh], 0, false, false);
  resolution._blockingProcess = progress;
  await resolution.applyResolution();
  resolution.clear();
  // Read from the mesh after the run, since the mesh is what the resolution was given.
  return mesh.geometry;
}
