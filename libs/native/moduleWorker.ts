import { workerScope } from '../../kernel/base/workerScope';
import type { ReplyEnvelope, RequestEnvelope } from './client';
import type { Bytes } from './messages';

export interface Reply {
  /** The reply's message by its full name, such as "proto.Output". */
  type: string;
  data: Bytes;
}

/** Answers one request; what it reports on the way goes to the page at once. */
export type RequestHandler = (message: Bytes, report: (reply: Reply) => void) => Reply | Promise<Reply>;

export const readError = (error: unknown) => (error instanceof Error ? error.message : String(error));

/** Serves the requests of a module from its worker, each by its message's full name; "run" stands for "proto.Input". */
export async function serveModule(
  handlers: Record<string, RequestHandler>,
  start: () => Promise<unknown> = async () => {},
): Promise<void> {
  const scope = workerScope<RequestEnvelope, ReplyEnvelope>();
  const report = ({ type, data }: Reply) => scope.postMessage({ type, data }, [data.buffer]);
  const fail = (error: unknown) => scope.postMessage({ type: 'error', data: readError(error) });
  scope.onmessage = async ({ data: request }) => {
    const [name, message] = 'op' in request ? ['proto.Input', request.op] : [request.typeName, request.buffer];
    const handle = handlers[name];
    try {
      if (!handle) throw new Error(`This module does not know the request "${name}".`);
      report(await handle(message, report));
    } catch (error) {
      fail(error);
    }
  };
  try {
    await start();
    scope.postMessage({ type: 'ready' });
  } catch (error) {
    fail(error);
  }
}
