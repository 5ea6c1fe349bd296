import { workerFailure } from '../../kernel/base/workerFailure';
import type { AtlasConfig, AtlasReply, AtlasRequest } from './messages';

/** A generator in a worker of its own, for one atlas. */
export class AtlasGenerator {
  readonly #worker: Worker;

  constructor(address: string) {
    this.#worker = new Worker(address);
  }

  /** Takes the text once the worker is ready; answers the file with texture coordinates. */
  run(text: Promise<string>, config: AtlasConfig): Promise<Uint8Array> {
    return new Promise((resolve, reject) => {
      text.catch(reject);
      this.#worker.onmessage = async ({ data }: MessageEvent<AtlasReply>) => {
        if (data.action === 'output') resolve(data['output.obj']);
        if (data.action !== 'ready') return;
        const request: AtlasRequest = { action: 'run', obj: await text, config };
        this.#worker.postMessage(request);
      };
      this.#worker.onerror = (event) => {
        event.preventDefault();
        reject(new Error(`The atlas could not be made: ${workerFailure(event)}`));
      };
    });
  }

  terminate(): void {
    this.#worker.terminate();
  }
}
