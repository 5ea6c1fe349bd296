// @address libs/parametric/parametric-loft
import type { LoftFiles, ParametricLoftSettings } from '../../kernel/base/loftRecords';
import { workerScope } from '../../kernel/base/workerScope';
import type { LoftAnswer } from './client';
import { buildLoft } from './surface';

const scope = workerScope<LoftFiles, LoftAnswer>();
scope.onmessage = ({ data: files }) => {
  const settings = JSON.parse(new TextDecoder().decode(files['settings.json'])) as ParametricLoftSettings;
  const { vertices, faces } = buildLoft(settings, (message) => scope.postMessage({ type: 'progress', message }));
  // Both arrays start at the beginning of their buffers and fill them, so the byte views need no
  // offset.
  const [vertexBytes, faceBytes] = [new Uint8Array(vertices.buffer), new Uint8Array(faces.buffer)];
  const message: LoftAnswer = { type: 'success', files: { vertices: vertexBytes, faces: faceBytes } };
  // Transfers the buffers instead of copying them; the arrays cannot be read here afterwards.
  scope.postMessage(message, [vertices.buffer, faces.buffer] as Transferable[]);
};
// Sent once `onmessage` is set, since the client holds back its input until this arrives.
scope.postMessage({ type: 'ready' });
