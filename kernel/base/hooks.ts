import { nextTurn } from './slices';

/** One step of a process: it asks for the next one, or ends the process. */
export type ProcessStep<Result> = (
  next: () => void,
  complete: (result: Result) => void,
  cancel: (reason?: unknown) => void,
) => void;

export interface CancelableProcess<Result> {
  getResultPromise(): Promise<Result>;
  tryCancel(reason?: unknown): unknown;
}

/** What the kernel needs of the program around it. */
interface KernelHooks {
  reportError(...details: unknown[]): void;
  reportWarning(...details: unknown[]): void;
  trace(...details: unknown[]): void;
  /** Starts a diagnostic timer; `done` stops it. */
  startAction(name: string): { done(): void };
  beginCancelableProcess<Result>(step: ProcessStep<Result>): CancelableProcess<Result>;
  /** The full address of a file of the program, such as "~currentDeployment/img/a.png". */
  resolveAddress(address: string): string;
  /** A canvas to draw labels and pictures on; null where there is none. */
  makeCanvas(width: number, height: number): HTMLCanvasElement | OffscreenCanvas | null;
  /** Works through the list with so many items at a time, and a turn of the page before each. */
  processList<Item, Result>(
    items: readonly Item[],
    handle: (item: Item) => Promise<Result>,
    threads: number,
    name: string,
  ): Promise<Result[]>;
  findElement(id: string): unknown;
  /** Fires an event at the panel control with that id, where there is one. */
  tellControl(id: string, type: string, told: object): void;
}

function runProcess<Result>(step: ProcessStep<Result>): CancelableProcess<Result> {
  let cancel: (reason?: unknown) => void = () => {};
  const result = new Promise<Result>((resolve, reject) => {
    let ended = false;
    cancel = (reason) => {
      ended = true;
      reject(reason instanceof Error ? reason : new Error('The process was cancelled.'));
    };
    const complete = (value: Result) => {
      ended = true;
      resolve(value);
    };
    const run = async () => {
      await nextTurn();
      if (ended) return;
      try {
        step(run, complete, cancel);
      } catch (error) {
        cancel(error);
      }
    };
    run();
  });
  return { getResultPromise: () => result, tryCancel: (reason) => cancel(reason) };
}

/** Silent until the program hands in its own with `connectKernel`. */
export const hooks: KernelHooks = {
  reportError: () => {},
  reportWarning: () => {},
  trace: () => {},
  startAction: () => ({ done: () => {} }),
  beginCancelableProcess: runProcess,
  resolveAddress: (address) => address,
  processList: (items, handle) => Promise.all(items.map((item) => handle(item))),
  findElement: () => null,
  tellControl: () => {},
  makeCanvas: (width, height) => (typeof OffscreenCanvas === 'undefined' ? null : new OffscreenCanvas(width, height)),
};

export function connectKernel(program: Partial<KernelHooks>): void {
  Object.assign(hooks, program);
}
