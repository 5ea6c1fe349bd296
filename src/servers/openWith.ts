import express, { Router } from 'express';
import type { RuntimeValues } from '../runtimeValues';

const BYTES = 'application/octet-stream';

/** Takes files that other programs hand over and keeps them until the editor has fetched them. */
export function createOpenWith(runtimeValues: RuntimeValues): Router {
  const handOver = (id: string) => runtimeValues(`open-with-corvane-${id}`);
  const router = Router();
  const readBytes = express.raw({ type: BYTES, limit: Number.POSITIVE_INFINITY });
  router.post('/:id', readBytes, (request, response) => {
    const { params, query, body } = request;
    // Another type would leave an empty file in place of an earlier one.
    if (!request.headers['content-type']?.startsWith(BYTES)) return void response.sendStatus(415);
    const buffer = Buffer.isBuffer(body) ? body : Buffer.alloc(0);
    handOver(params.id).set({ name: String(query['name'] ?? ''), filename: String(query['filename'] ?? ''), buffer });
    response.sendStatus(200);
  });
  router.get('/:id', ({ params }, response) => {
    const record = handOver(params.id).get();
    if (record) response.json({ name: record.name, filename: record.filename });
    else response.sendStatus(404);
  });
  router.get('/:id/buffer', ({ params }, response) => {
    const record = handOver(params.id).get();
    if (record) response.type(BYTES).send(record.buffer);
    else response.sendStatus(404);
  });
  router.delete('/:id', ({ params }, response) => {
    const wasThere = Boolean(handOver(params.id).get());
    if (wasThere) handOver(params.id).set(null);
    response.sendStatus(wasThere ? 200 : 404);
  });
  return router;
}
