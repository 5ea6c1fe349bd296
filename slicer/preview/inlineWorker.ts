/** A worker whose script travels inside the page's bundle, as text. */
export class InlineWorker<Request, Answer> {
  onmessage: ((answer: Answer) => void) | undefined;
  onerror: ((event: ErrorEvent) => void) | undefined;
  readonly #address: string;
  readonly #worker: Worker;

  constructor(script: string) {
    this.#address = URL.createObjectURL(new Blob([script], { type: 'text/javascript' }));
    this.#worker = new Worker(this.#address);
    this.#worker.onmessage = ({ data }) => this.onmessage?.(data);
    this.#worker.onerror = (event) => {
      event.preventDefault();
      this.onerror?.(event);
    };
  }

  postMessage(request: Request, transfer: Transferable[] = []): void {
    this.#worker.postMessage(request, transfer);
  }

  terminate(): void {
    this.onmessage = undefined;
    this.onerror = undefined;
    this.#worker.terminate();
    URL.revokeObjectURL(this.#address);
  }
}
