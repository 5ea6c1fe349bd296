import { type WorkerScope, workerScope } from '../../kernel/base/workerScope';
import type { ConversionMessage, ConversionRequest, FileMap } from './contracts';
import { Companions } from './core/companions';
import { exportFiles } from './core/exportFiles';
import { type ConversionHost, importFile } from './core/importFile';
import type { ForeignModule } from './core/readers/readForeign';
import type { StepModule } from './core/readers/readStep';

interface ModuleOptions {
  print(line: string): void;
  printErr(line: string): void;
  locateFile(name: string): string;
}

/** What the scripts beside this one define once they are loaded. */
interface LoadedScripts {
  importScripts(...addresses: string[]): void;
  assimpjs(options: ModuleOptions): Promise<ForeignModule>;
  occtimportjs(options: ModuleOptions): Promise<StepModule>;
}

type ConversionScope = WorkerScope<ConversionRequest, ConversionMessage> & LoadedScripts;

const scope = workerScope<ConversionRequest, ConversionMessage>() as ConversionScope;
const folder = globalThis.location.href.replace(/[?#].*$/, '').replace(/[^/]*$/, '');
const log = (message: string) => scope.postMessage({ type: 'log', message: `${message}\n` });
const moduleOptions: ModuleOptions = { print: log, printErr: log, locateFile: (name) => folder + name };

const host: ConversionHost = {
  openForeignModule() {
    scope.importScripts(`${folder}assimpjs.js`);
    return scope.assimpjs(moduleOptions);
  },
  openStepModule() {
    scope.importScripts(`${folder}occt-import-js.js`);
    return scope.occtimportjs(moduleOptions);
  },
  async canShow({ bytes, mimeType }) {
    try {
      (await createImageBitmap(new Blob([bytes], { type: mimeType }))).close();
      return true;
    } catch {
      return false;
    }
  },
  log,
};

const buffersOf = (files: FileMap) => Object.values(files).map(({ buffer }) => buffer);

function readError(error: unknown): string {
  if (error instanceof RangeError) return 'The file is too large for the memory of the browser.';
  return error instanceof Error && error.message ? error.message : String(error);
}

async function convert({ filename, files }: Extract<ConversionRequest, { type: 'import' }>): Promise<void> {
  const companions = new Companions(files, filename);
  const requested_files = companions.requested;
  try {
    const converted = await importFile(filename, files, companions, host);
    scope.postMessage({ type: 'done', success: true, ...converted, requested_files }, buffersOf(converted.files));
  } catch (error) {
    scope.postMessage({ type: 'done', success: false, error: readError(error), requested_files });
  }
}

function write({ exports, filename }: Extract<ConversionRequest, { type: 'export' }>): void {
  try {
    const files = exportFiles(exports, filename);
    scope.postMessage({ type: 'done', success: true, files }, buffersOf(files));
  } catch (error) {
    scope.postMessage({ type: 'done', success: false, error: readError(error) });
  }
}

scope.onmessage = ({ data: request }) => {
  if (request.type === 'import') void convert(request);
  else write(request);
};
scope.postMessage({ type: 'ready', import: 'Solid models of other programs', export: 'glTF, OBJ, STL, PLY, FBX' });
