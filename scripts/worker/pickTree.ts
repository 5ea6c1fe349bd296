import type { SerializedBVH } from 'three-mesh-bvh';
import { buildTreeData } from '../../kernel/base/pickTree';

const scope = globalThis as unknown as {
  onmessage: ((event: MessageEvent<Float32Array>) => void) | null;
  postMessage(tree: SerializedBVH): void;
};

scope.onmessage = ({ data }) => scope.postMessage(buildTreeData(data));
