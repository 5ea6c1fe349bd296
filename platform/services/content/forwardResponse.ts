import type { Request, Response } from 'express';

/** Passes a reply of another server on to whoever asked here: its status and its body, no header. */
export async function forwardResponse(response: Response, reply: globalThis.Response): Promise<void> {
  if (!reply.ok) {
    const { method, path }: Request = response.req;
    const failure = `The ${method} to ${path} ended with status ${reply.status} (${reply.statusText})`;
    console.error(failure);
    throw new Error(failure);
  }
  if (reply.status === 204) {
    response.status(204).end();
    return;
  }
  const body = Buffer.from(await reply.arrayBuffer());
  response.status(reply.status).set('content-length', String(body.length)).end(body);
}
