import type { BufferGeometry } from 'three';
import type { SerializedBVH } from 'three-mesh-bvh';
import { askWorker } from '../../kernel/base/askWorker';
import { pickTreeOf, preparePickTree } from '../../kernel/base/pickTree';

/** Up to so many corners the tree is there sooner than a worker. */
const MOST_CORNERS_IN_PAGE = 150_000;

const buildInWorker = (positions: Float32Array) =>
  askWorker<SerializedBVH>(new Worker(new URL('../worker/pickTree.ts', import.meta.url), { type: 'module' }), {
    message: positions,
    transfer: [positions.buffer as ArrayBuffer],
  });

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
