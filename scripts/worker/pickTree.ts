import type { SerializedBVH } from 'three-mesh-bvh';
import { buildTreeData } from '../../kernel/base/pickTree';
import { workerScope } from '../../kernel/base/workerScope';

const scope = workerScope<Float32Array, SerializedBVH>();

scope.onmessage = ({ data }) => scope.postMessage(buildTreeData(data));
