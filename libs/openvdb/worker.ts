/*
 * Answers `proto.Input` by decoding it, reading its bytes as a mesh, remeshing that and encoding
 * the result as `proto.Output`.
 */
import { bytesOf, readArray } from '../native/messages';
import { serveModule } from '../native/moduleWorker';
import { remeshVolume } from './core';
import { InputMessage, OutputMessage } from './messages';

void serveModule({
  'proto.Input'(message) {
    const input = InputMessage.decode(message);
    const mesh = {
      vertices: readArray(Float32Array, input.vertices),
      triangles: readArray(Uint32Array, input.triangles),
    };
    // An error thrown here is not caught in the handler.
    const { vertices, triangles } = remeshVolume(mesh, input.voxelSize);
    return {
      type: 'proto.Output',
      data: OutputMessage.encode({ vertices: bytesOf(vertices), triangles: bytesOf(triangles) }),
    };
  },
});
