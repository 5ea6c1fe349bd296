import { type Numbers, PatientCopier } from '../../kernel/base/arrays';
import type { LongOperation } from '../../kernel/base/slices';
import {
  meshPasses,
  type PassName,
  type PassResult,
  type PassRunner,
  type PassSource,
} from '../../kernel/geometry/passes/passes';
import type { PassAnswer, PassRequest } from '../worker/meshPasses';

const ABORT_CHECK = 100;

/** The page may go on with its arrays, so the worker gets copies. */
async function copySource<Source extends object>(source: Source): Promise<[Source, ArrayBuffer[]]> {
  const copier = new PatientCopier();
  const copies = Object.entries(source).flatMap(([name, value]) =>
    ArrayBuffer.isView(value) ? [[name, copier.copy(value as Numbers)] as const] : [],
  );
  await copier.finish();
  return [{ ...source, ...Object.fromEntries(copies) }, copies.map(([, { buffer }]) => buffer as ArrayBuffer)];
}

async function askWorker<Name extends PassName>(
  name: Name,
  source: PassSource<Name>,
  operation?: LongOperation | null,
): Promise<PassResult<Name>> {
  const worker = new Worker(new URL('../worker/meshPasses.ts', import.meta.url), { type: 'module' });
  let watch: ReturnType<typeof setInterval> | undefined;
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<PassAnswer<Name>>) =>
        'error' in data ? reject(new Error(data.error)) : resolve(data.result);
      worker.onerror = (event) => {
        event.preventDefault();
        reject(new Error(event.message || 'The worker for meshes failed.'));
      };
      watch = setInterval(() => {
        if (operation?.aborting) reject(new Error('The pass was aborted.'));
      }, ABORT_CHECK);
      // The worker may break while the arrays are still being copied.
      copySource(source).then(([copies, buffers]) => {
        worker.postMessage({ name, source: copies } satisfies PassRequest<Name>, buffers);
      }, reject);
    });
  } finally {
    clearInterval(watch);
    worker.terminate();
  }
}

/** Leaves the page free; what no worker can do is done here, where an aborted pass ends at once. */
export const runPassInWorker: PassRunner = async (name, source, operation) => {
  try {
    return await askWorker(name, source, operation);
  } catch (error) {
    if (!operation?.aborting) globalThis.reportAppWarning('A pass over a mesh runs in the page', error);
    return meshPasses[name](source, operation);
  }
};
