/** A worker's own side, as far as workers here use it. */
export interface WorkerScope<Request, Answer> {
  onmessage: ((event: MessageEvent<Request>) => void) | null;
  postMessage(message: Answer, transfer?: Transferable[]): void;
}

/** The types of a page, which the whole program is checked with, know another `postMessage`. */
export const workerScope = <Request, Answer>() => globalThis as unknown as WorkerScope<Request, Answer>;
