import { workerScope } from '../../kernel/base/workerScope';
import { type PreviewWorkerMessage, ToolpathMesh, type ToolpathOutput } from './toolpathMesh';

const scope = workerScope<PreviewWorkerMessage, ToolpathOutput>();
const mesh = new ToolpathMesh();

scope.onmessage = ({ data }) => {
  if (data.action === 'addLayer') {
    mesh.addLayer(data.layerOptimized);
    return;
  }
  const { manifest, ...arrays } = mesh.getOutput();
  const tables = [...manifest.values()].flatMap(({ time, head_position }) => [time, head_position]);
  const buffers = [...Object.values(arrays), ...tables].map(({ buffer }) => buffer);
  scope.postMessage({ ...arrays, manifest }, buffers);
};
