import { readdirSync } from 'node:fs';
import type { Page } from 'playwright-core';
import type { Bytes, SlicerWorkerAnswer, SlicerWorkerRequest } from '../platform/slicing-engine/schema';

/** The address of the slicer's build folder, below the server. */
export function slicerBuildAddress(): string {
  const entries = readdirSync(new URL('../dist/slicer', import.meta.url), { withFileTypes: true });
  return `slicer/${entries.find((entry) => entry.isDirectory())?.name}/`;
}

export interface WorkerRun {
  answers: SlicerWorkerAnswer[];
  error?: string;
}

/** Starts a worker from a page in the build folder, and sends each request when the one before is answered. */
export function askSlicingWorker(page: Page, requests: [SlicerWorkerRequest['fn'], Bytes][]): Promise<WorkerRun> {
  return page.evaluate(
    (requests) =>
      new Promise<WorkerRun>((resolve) => {
        const worker = new Worker('slicer_wasm');
        const answers: SlicerWorkerAnswer[] = [];
        worker.onerror = (event) => {
          event.preventDefault();
          worker.terminate();
          resolve({ answers, error: event.message });
        };
        worker.onmessage = ({ data }: MessageEvent<SlicerWorkerAnswer>) => {
          answers.push(data);
          if (data.fn && data.fn !== 'x3g' && !String(data.args[0]).endsWith('.SlicingFinished')) return;
          const [fn, bytes] = requests.shift() ?? [];
          if (fn) return worker.postMessage({ fn, args: [bytes] });
          worker.terminate();
          resolve({ answers });
        };
      }),
    requests,
  );
}
