import { workerFailure } from '../../kernel/base/workerFailure';
import type { TraceReply, TraceRequest } from './messages';

/** Traces one picture in a worker of its own; what the engine prints goes to `report`. */
export function traceInWorker(address: string, request: TraceRequest, report: (line: string) => void): Promise<string> {
  const worker = new Worker(address);
  return new Promise<string>((resolve, reject) => {
    worker.onmessage = ({ data: reply }: MessageEvent<TraceReply>) => {
      if (reply === 'ready') worker.postMessage(request);
      else if ('svg' in reply) resolve(reply.svg);
      else report('print' in reply ? reply.print : reply.printErr);
    };
    worker.onerror = (event) => {
      event.preventDefault();
      reject(new Error(`The picture could not be traced: ${workerFailure(event)}`));
    };
  }).finally(() => worker.terminate());
}
