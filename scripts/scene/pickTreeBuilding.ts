import type { BufferGeometry } from 'three';
import type { SerializedBVH } from 'three-mesh-bvh';
import { pickTreeOf, preparePickTree } from '../../kernel/base/pickTree';

/** Up to so many corners the tree is there sooner than a worker. */
const MOST_CORNERS_IN_PAGE = 150_000;

function buildInWorker(positions: Float32Array): Promise<SerializedBVH> {
  const worker = new Worker(new URL('../worker/pickTree.ts', import.meta.url), { type: 'module' });
  const tree = new Promise<SerializedBVH>((resolve, reject) => {
    worker.onmessage = ({ data }) => resolve(data);
    worker.onerror = (event) => {
      event.preventDefault();
      reject(new Error(event.message || 'The worker for picking trees failed.'));
    };
    worker.postMessage(positions, [positions.buffer]);
  });
  return tree.finally(() => worker.terminate());
}

/** Gets a geometry ready for the pointer, a large one without holding up the page. */
export async function buildPickTree(geometry: BufferGeometry): Promise<void> {
  const isSmall = geometry.getAttribute('position').count <= MOST_CORNERS_IN_PAGE;
  if (!isSmall && typeof Worker !== 'undefined') {
    try {
      await preparePickTree(geometry, buildInWorker);
      return;
    } catch (error) {
      globalThis.reportAppWarning('A picking tree is built in the page', error);
    }
  }
  pickTreeOf(geometry);
}
