import { watchChanges } from '../../kernel/geometry/changeWatch';
import type { Mesh } from '../../kernel/geometry/contracts';
import { equipWithRpc, type RpcEnd } from '../core/network/RPC';
import { Services } from '../core/services';
import { changeScene } from '../core/turns';
import { tellFailure } from '../tools/longWork';
import { type Corners, orderCorners } from './frustumSelectionService';
import { PickingScene } from './gestures/pickingScene';
import { findSmallFaces } from './gestures/smallFaces';

/** By the uuid of a mesh; only those with a picked face are there. */
export type PickedFaces = Record<string, number[]>;

/** Finds the faces that show in a rectangle by drawing each in a colour of its own. */
interface GpuSelectionService {
  /** Answers on a later turn, without the meshes that were changed or deleted meanwhile. A failure is told to the user. */
  pick(...args: [...Corners, meshes: readonly Mesh[], done: (faces: PickedFaces) => void]): void;
}

declare module '../core/services' {
  interface ServiceMap {
    gpuSelectionService: GpuSelectionService;
  }
}

const WORKER = '~currentDeployment/scripts/worker/gpuSelection';

export function tellPickFailure(error: unknown): void {
  globalThis.reportAppError(error);
  tellFailure(error, { failureText: 'messages/gpuSelection/failed' });
}

async function timed<Result>(stage: string, work: () => Result | Promise<Result>): Promise<Result> {
  const label = `GPU selection ${stage}`;
  console.time(label);
  try {
    return await work();
  } finally {
    console.timeEnd(label);
  }
}

const ask = <Answer>(worker: RpcEnd, method: string, data: unknown, transfer: Transferable[] = []) =>
  new Promise<Answer>((resolve, reject) => {
    worker.call(method, data, transfer, (error, answer) =>
      error ? reject(new Error(error)) : resolve(answer as Answer),
    );
  });

/** Answers which of the meshes are still as they are now. */
function watchMeshes(meshes: readonly Mesh[]): () => Mesh[] {
  const states = meshes.map((mesh) => ({ mesh, geometry: mesh.geometry, hasChanged: watchChanges(mesh.geometry) }));
  return () =>
    states.flatMap(({ mesh, geometry, hasChanged }) =>
      mesh.parent && mesh.geometry === geometry && !hasChanged() ? mesh : [],
    );
}

/** Of all others it only matters whether they show. */
const picksFacesOf = (mesh: Mesh): boolean =>
  mesh.selected && Services.regionSelectionService.getActivePickingModeName() !== 'findObject';

async function pickFaces(corners: Corners, meshes: readonly Mesh[]): Promise<PickedFaces> {
  if (meshes.length === 0) return {};
  const listUnchanged = watchMeshes(meshes);
  const worker = equipWithRpc(new Worker(Services.siteLoader.resolveDeploymentUrl(WORKER)));
  try {
    const triangles = Object.fromEntries(meshes.map(({ uuid, geometry }) => [uuid, geometry.getFaceTriangles()]));
    const colors = await timed('background thread: encode faces', () =>
      ask<Record<string, Float32Array>>(worker, 'encodeFaces', triangles),
    );
    const small: PickedFaces = {};
    const pixels = await timed('main thread: render', () => {
      const drawn = new Set(listUnchanged());
      const read = PickingScene.read(corners, (scene) => {
        for (const mesh of drawn) scene.addFaces(mesh, colors[mesh.uuid]);
      });
      let firstId = 0;
      for (const mesh of meshes) {
        if (drawn.has(mesh) && picksFacesOf(mesh)) {
          small[mesh.uuid] = [...findSmallFaces(mesh, corners, read, firstId).keys()];
        }
        firstId += triangles[mesh.uuid].length / 2;
      }
      return read;
    });
    const picked = await timed('background thread: decode faces', () =>
      ask<PickedFaces>(worker, 'decodeFaces', pixels, [pixels.buffer]),
    );
    const unchanged = new Set(listUnchanged().map(({ uuid }) => uuid));
    const kept = Object.entries(picked).filter(([uuid]) => unchanged.has(uuid));
    return Object.fromEntries(kept.map(([uuid, faces]) => [uuid, [...new Set(faces.concat(small[uuid] ?? []))]]));
  } finally {
    worker.terminate();
  }
}

Services.addFactory(
  'gpuSelectionService',
  (): GpuSelectionService => ({
    pick(x1, y1, x2, y2, meshes, done) {
      // What is asked for right after a marquee means what that takes.
      changeScene(() => pickFaces(orderCorners(x1, y1, x2, y2), meshes).then(done)).catch(tellPickFailure);
    },
  }),
);
