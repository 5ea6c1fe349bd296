import { type Numbers, PatientCopier } from '../../kernel/base/arrays';
import { askWorker, type WorkerRequest, withSignal } from '../../kernel/base/askWorker';
import { meshPasses, type PassName, type PassRunner, type PassSource } from '../../kernel/geometry/passes/passes';
import type { PassRequest } from '../worker/meshPasses';

/** The page may go on with its arrays, so the worker gets copies. */
async function makeRequest<Name extends PassName>(name: Name, source: PassSource<Name>): Promise<WorkerRequest> {
  const copier = new PatientCopier();
  const copies = Object.entries(source).flatMap(([key, value]) =>
    ArrayBuffer.isView(value) ? [[key, copier.copy(value as Numbers)] as const] : [],
  );
  await copier.finish();
  const message: PassRequest<Name> = { name, source: { ...source, ...Object.fromEntries(copies) } };
  return { message, transfer: copies.map(([, { buffer }]) => buffer as ArrayBuffer) };
}

/** Leaves the page free; what no worker can do is done here, where an aborted pass ends at once. */
export const runPassInWorker: PassRunner = async (name, source, operation) => {
  try {
    const worker = new Worker(new URL('../worker/meshPasses.ts', import.meta.url), { type: 'module' });
    return await withSignal(operation, (signal) => askWorker(worker, makeRequest(name, source), { signal }));
  } catch (error) {
    if (!operation?.aborting) globalThis.reportAppWarning('A pass over a mesh runs in the page', error);
    return meshPasses[name](source, operation);
  }
};
