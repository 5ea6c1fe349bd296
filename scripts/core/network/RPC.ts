import { workerFailure } from '../../../kernel/base/workerFailure';

export type Reply = (answer?: unknown, transfer?: Transferable[]) => void;
/** May answer a function, which runs when a persistent caller lets go. */
type RpcHandler = (data: unknown, reply?: Reply) => unknown;
type RpcCallback = (error: string | null, answer?: unknown) => void;

export interface RpcEnd {
  /** Lets the other end call these functions by name; answers how to take them back. */
  api(handlers: Readonly<Record<string, RpcHandler>>): () => void;
  call(method: string, data?: unknown, transfer?: Transferable[], callback?: RpcCallback): void;
  /** Takes several answers until the returned function is called. */
  call(
    method: string,
    data: unknown,
    transfer: Transferable[] | undefined,
    callback: RpcCallback,
    persistent: true,
  ): () => void;
}

/** What a worker and a worker's own global scope have in common. */
export interface MessageEndpoint {
  postMessage(message: unknown, transfer: Transferable[]): void;
  onmessage: ((event: MessageEvent) => unknown) | null;
  onerror: unknown;
}

declare global {
  var RPC: typeof equipWithRpc;
}

interface RpcMessage {
  method?: string;
  data?: unknown;
  _token?: string;
  _hasCallback?: boolean;
  _persistent?: boolean;
  /** An answer to a call of this end. */
  callback_req?: true;
  /** The other end takes no more answers. */
  callback_res?: true;
}

/**
 * Lets the two ends of a channel call each other's functions by name. The page applies it to the worker, the worker to
 * its own global scope; it takes over the end's message and error handlers.
 */
export function equipWithRpc<End extends MessageEndpoint>(end: End): End & RpcEnd {
  const handlerObjects: (Readonly<Record<string, RpcHandler>> | undefined)[] = [];
  const pending = new Map<string, { callback: RpcCallback; persistent: boolean }>();
  const releases = new Map<string, () => void>();
  const post = (message: RpcMessage, transfer: Transferable[] = []) => end.postMessage(message, transfer);

  function call(
    method: string,
    data?: unknown,
    transfer?: Transferable[],
    callback?: RpcCallback,
    persistent = false,
  ): (() => void) | undefined {
    const token = crypto.randomUUID();
    if (callback) pending.set(token, { callback, persistent });
    post({ method, data, _token: token, _hasCallback: Boolean(callback), _persistent: persistent }, transfer);
    if (!persistent) return undefined;
    return () => {
      pending.delete(token);
      post({ callback_res: true, _token: token });
    };
  }

  function takeAnswer(token: string, data: unknown): void {
    const waiting = pending.get(token);
    if (waiting && !waiting.persistent) pending.delete(token);
    waiting?.callback(null, data);
  }

  function release(token: string): void {
    releases.get(token)?.();
    releases.delete(token);
  }

  function serve(method: string, { data, _token: token = '', _hasCallback, _persistent }: RpcMessage): void {
    const reply: Reply | undefined = _hasCallback
      ? (answer, transfer) => post({ callback_req: true, _token: token, data: answer }, transfer)
      : undefined;
    for (let index = handlerObjects.length - 1; index >= 0; index--) {
      const handlers = handlerObjects[index];
      if (!handlers) {
        handlerObjects.splice(index, 1);
        continue;
      }
      const handler = handlers[method];
      if (typeof handler !== 'function') continue;
      const answer = handler.call(handlers, data, reply);
      if (_persistent && typeof answer === 'function') releases.set(token, answer as () => void);
    }
  }

  end.onmessage = ({ data: message }: MessageEvent<RpcMessage | null>) => {
    if (typeof message !== 'object' || message === null) return;
    if (message.callback_req) takeAnswer(message._token ?? '', message.data);
    if (message.callback_res) release(message._token ?? '');
    if (message.method) serve(message.method, message);
  };
  end.onerror = (event: ErrorEvent) => {
    const { message, filename, lineno } = event;
    const failure = message ? `${message} (${filename}:${lineno})` : workerFailure(event);
    const callers = [...pending.values()];
    pending.clear();
    for (const { callback } of callers) callback(failure);
  };

  return Object.assign(end, {
    call: call as RpcEnd['call'],
    api(handlers: Readonly<Record<string, RpcHandler>>) {
      handlerObjects.push(handlers);
      return () => {
        for (const [index, registered] of handlerObjects.entries()) {
          if (registered === handlers) handlerObjects[index] = undefined;
        }
      };
    },
  });
}

globalThis.RPC = equipWithRpc;
