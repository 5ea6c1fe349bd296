import type { SerializedBVH } from 'three-mesh-bvh';
import { buildTreeData } from '../../kernel/base/pickTree';
import { workerScope } from '../../kernel/base/workerScope';

const scope = workerScope<Float32Array, SerializedBVH>();

scope.onmessage = ({ data }) => {
  const tree = buildTreeData(data);
  const indices = tree.indirectBuffer?.buffer;
  scope.postMessage(tree, [...tree.roots, ...(indices instanceof ArrayBuffer ? [indices] : [])]);
};
