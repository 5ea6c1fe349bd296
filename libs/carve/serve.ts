import loadEngine from 'manifold-3d';
import type { BooleanEngine } from '../../kernel/base/solids/booleanEngine';
import { workerScope } from '../../kernel/base/workerScope';
import type { CsgWorkerRequest } from './contracts';
import { buffersOf } from './core';

/** Whatever goes wrong, at the start or in `answer`, becomes the worker's error event. */
export async function serveBooleans<Request = CsgWorkerRequest>(
  greeting: object,
  answer: (engine: BooleanEngine, request: Request) => object,
): Promise<void> {
  const scope = workerScope<Request, object>();
  try {
    const engine = await loadEngine({ locateFile: () => new URL('manifold.wasm', location.href).href });
    engine.setup();
    scope.onmessage = ({ data }) => {
      const reply = answer(engine, data);
      scope.postMessage(reply, buffersOf(reply));
    };
    scope.postMessage(greeting);
  } catch (error) {
    reportError(error);
  }
}
