/** Takes the place of `Worker`: it breaks as soon as it is made, while its caller may still be busy with the request. */
export class BrokenWorker {
  onerror?: (event: Partial<ErrorEvent>) => void;

  constructor() {
    queueMicrotask(() => this.onerror?.({ message: 'Broken', preventDefault() {} }));
  }
  postMessage() {}
  terminate() {}
}
