/**
 * Downloads a file and passes its bytes to `use`, whose result `when` delivers. The request starts
 * in the constructor, and each call of `when` returns the same promise. An abort leaves that
 * promise pending, so `inProgress` then stays true.
 */
type Bytes = Uint8Array<ArrayBuffer>;

/** Work that has to succeed before something is applied. */
export interface LoadingJob<Result = unknown> {
  /** Never settles once the job is aborted. */
  when(): Promise<Result>;
  inProgress(): boolean;
  abort(): void;
}

export class HdriDownload<Result> implements LoadingJob<Result> {
  onprogress: ((received: number, announced: number) => void) | undefined;
  readonly #stop = new AbortController();
  readonly #result: Promise<Result>;
  #hasSettled = false;

  constructor(address: string, use: (bytes: Bytes) => Result) {
    this.#result = this.#fetch(address)
      .then((bytes) => {
        // An abort can still come between the last byte and this step; `use` must not run then.
        this.#stop.signal.throwIfAborted();
        return use(bytes);
      })
      .catch((error) => (this.#stop.signal.aborted ? new Promise<never>(() => {}) : Promise.reject(error)))
      .finally(() => {
        this.#hasSettled = true;
      });
  }

  when(): Promise<Result> {
    return this.#result;
  }

  inProgress(): boolean {
    return !this.#hasSettled;
  }

  abort(): void {
    this.#stop.abort();
  }

  async #fetch(address: string): Promise<Bytes> {
    const reply = await fetch(address, { signal: this.#stop.signal });
    if (!reply.ok) throw new Error(`${address} answered with status ${reply.status}.`);
    // A missing header gives 0 and an unreadable one NaN. Both fail the test for more than 0, and
    // the reply is then read whole, without progress.
    const announced = Number(reply.headers.get('Content-Length'));
    // Of a compressed reply the length is that on the wire, and says nothing of the file.
    if (!(announced > 0) || reply.headers.has('Content-Encoding') || !reply.body)
      return new Uint8Array(await reply.arrayBuffer());
    const bytes = new Uint8Array(announced);
    const reader = reply.body.getReader();
    let received = 0;
    for (let chunk = await reader.read(); !chunk.done; chunk = await reader.read()) {
      // Throws if the body exceeds the announced length, which rejects the result; a shorter body
      // is trimmed at the end.
      bytes.set(chunk.value, received);
      received += chunk.value.length;
      this.onprogress?.(received, announced);
    }
    return bytes.subarray(0, received);
  }
}
