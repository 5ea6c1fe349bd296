import { equipWithRpc, type MessageEndpoint } from '../core/network/RPC';
import { ObjectSnapshotWorker, type ProjectionRequest, type SnapshotEntry } from './objectSnapshot';

const { computeBoundingBox, computeProjectionBoundingBox } = ObjectSnapshotWorker;

equipWithRpc(globalThis as unknown as MessageEndpoint).api({
  computeBoundingBox: (entries, reply) => reply && computeBoundingBox(entries as SnapshotEntry[], reply),
  computeProjectionBoundingBox: (request, reply) =>
    reply && computeProjectionBoundingBox(request as ProjectionRequest, reply),
});
