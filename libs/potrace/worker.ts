// @address libs/potrace/potrace
import { workerScope } from '../../kernel/base/workerScope';
import type { TraceReply, TraceRequest } from './messages';
import { type Tracer, trace } from './trace';

const scope = workerScope<TraceRequest, TraceReply>();

/** The engine is under the GPL: it stays a file of its own beside this one. */
async function start(): Promise<void> {
  console.log = (...words) => scope.postMessage({ print: words.join(' ') });
  console.error = (...words) => scope.postMessage({ printErr: words.join(' ') });
  const address = new URL('index.js', globalThis.location.href).href;
  const engine: { init(): Promise<void>; potrace: Tracer } = await import(/* @vite-ignore */ address);
  await engine.init();
  scope.onmessage = ({ data: { buffer, settings } }) => {
    if (buffer) trace(buffer, settings, engine.potrace).then((svg) => scope.postMessage({ svg }), reportError);
  };
  scope.postMessage('ready');
}

// Reported like a thrown error, a rejection reaches the page as the worker's error event.
start().catch(reportError);
