// @address libs/tessellation/remesh
import { workerScope } from '../../kernel/base/workerScope';
import { bytesOf } from '../native/messages';
import type { RemeshReply, RemeshRequest } from './messages';
import { writeOff } from './offText';
import { remesh } from './remesh';

const scope = workerScope<RemeshRequest, RemeshReply | Record<string, never>>();

scope.onmessage = ({ data: { edge_length, nb_iter, ...surface } }) => {
  // The iteration count is cut to a whole number, so 3.7 gives 3 rounds; the edge length keeps its
  // fraction.
  const result = remesh(surface, Number(edge_length), Math.floor(nb_iter));
  scope.postMessage({ off: writeOff(result), material: bytesOf(result.material) });
};
// Sent once the handler is in place, so an empty message precedes every result.
scope.postMessage({});
