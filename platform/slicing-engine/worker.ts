import type { EngineFactory } from './engine';
import type { PrintSettings } from './printSettings';
import type { Bytes, SlicerWorkerRequest } from './schema';
import { type Post, slice } from './slice';
import { convert_to_x3g } from './x3g';

const post: Post = (answer, transfer) => self.postMessage(answer, { transfer });

/** The engine's licence keeps it a file of its own, beside this one. */
const engineAddress = new URL('CuraEngine.js', self.location.href).href;
const engine: Promise<{ default: EngineFactory }> = import(/* @vite-ignore */ engineAddress);

let lastSettings: PrintSettings | undefined;

const api = {
  async slice(request: Bytes) {
    lastSettings = await slice(request, (await engine).default, post);
  },
  async x3g(gcode: Bytes) {
    if (!lastSettings) throw new Error("X3G needs the printer's steps. Slice first.");
    const file = convert_to_x3g(gcode, lastSettings);
    post({ fn: 'x3g', args: [file] }, [file.buffer]);
  },
};

// A rejection would stay inside the worker; an error reaches the page.
self.onmessage = ({ data: { fn, args } }: MessageEvent<SlicerWorkerRequest>) => api[fn](...args).catch(reportError);
engine.then(
  () => post({}),
  () => reportError(new Error('The slicing engine could not be loaded. Reload the slicer.')),
);
