export type Reply = (answer?: unknown, transfer?: Transferable[]) => void;
/** May answer a function, which runs when a persistent caller lets go. */
export type RpcHandler = (data: unknown, reply?: Reply) => unknown;
export type RpcCallback = (error: string | null, answer?: unknown) => void;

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
