import { workerFailure } from '../../kernel/base/workerFailure';
import type { Bytes } from './messages';

/** A request as a module's worker takes it. */
export type RequestEnvelope = { type: 'run'; op: Bytes } | { typeName: string; buffer: Bytes };

/** What a worker posts: "ready" once, lines of output, errors, and replies named by their message. */
export interface ReplyEnvelope {
  type: string;
  data?: unknown;
}

type ReplyHandler = (data: unknown) => void;

/** The folder of this script: where a module lies unless its caller says otherwise. */
const ownFolder = import.meta.url.replace(/#.*$/, '').replace(/\/[^/]*$/, '');

/**
 * The page's side of a geometry module that runs in a worker of its own. One call at a time; after an error the worker
 * is a new one and the client goes on.
 */
export abstract class NativeClient {
  /** The address of the module's folder; set it before making a client. */
  static WORKER_PATH = ownFolder;

  worker!: Worker;
  /** Settles with the start of the worker; replaced whenever that starts anew. */
  ready!: Promise<void>;
  /** Handlers by the type of the worker's message. */
  readonly resp: Record<string, ReplyHandler | undefined> = {
    cout: (line) => console.log(line),
    cerr: (line) => console.log(line),
  };
  /** What has failed while no call was there to be told. */
  #startFailure: Error | undefined;
  #handleError: (error: Error) => void = () => {};

  constructor() {
    this.start_worker();
  }

  start_worker(): void {
    const address = `${(this.constructor as typeof NativeClient).WORKER_PATH.replace(/\/$/, '')}/wasm`;
    this.worker = new Worker(address);
    this.#startFailure = undefined;
    this.#handleError = (error) => {
      this.#startFailure = error;
      throw error;
    };
    this.ready = new Promise((resolve) => {
      this.resp['ready'] = () => {
        this.resp['ready'] = undefined;
        resolve();
      };
    });
    this.resp['error'] = (text) => this.#handleError(new Error(String(text)));
    this.worker.onmessage = ({ data }: MessageEvent<ReplyEnvelope>) => this.resp[data.type]?.(data.data);
    this.worker.onerror = (event) => {
      // The call that fails tells of it; the page would report it a second time.
      event.preventDefault();
      this.#handleError(new Error(workerFailure(event)));
    };
  }

  stop_worker(): void {
    this.worker.terminate();
  }

  restart_worker(): void {
    this.stop_worker();
    this.start_worker();
  }

  /** A call under way never ends then. */
  destructor(): void {
    this.stop_worker();
  }

  /** Posts the request once the module has started; answers the reply of that kind. */
  protected call(request: RequestEnvelope, replyKind: string): Promise<Bytes> {
    return new Promise((resolve, reject) => {
      const fail = (error: Error) => {
        this.restart_worker();
        reject(error);
      };
      if (this.#startFailure) {
        fail(this.#startFailure);
        return;
      }
      this.#handleError = fail;
      this.resp[replyKind] = (data) => resolve(data as Bytes);
      void this.ready.then(() => {
        const { buffer } = 'op' in request ? request.op : request.buffer;
        this.worker.postMessage(request, [buffer]);
      });
    });
  }
}
