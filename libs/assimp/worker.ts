import { type WorkerScope, workerScope } from '../../kernel/base/workerScope';
import type { ConversionMessage, ConversionRequest, FileMap } from './contracts';
import { Companions } from './core/companions';
import { exportFiles } from './core/exportFiles';
import { type ConversionHost, importFile } from './core/importFile';
import type { Picture } from './core/model';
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

/** Canvases forget the colour of what is wholly clear, so the pixels are taken from the decoder. */
async function makeOpaque(picture: Picture): Promise<Picture> {
  const { name, bytes, mimeType = '' } = picture;
  const { image } = await new ImageDecoder({ data: bytes, type: mimeType }).decode();
  const { format, codedWidth, codedHeight } = image;
  if (format !== 'BGRA' && format !== 'RGBA') return picture;
  const pixels = new Uint8Array(image.allocationSize());
  await image.copyTo(pixels);
  image.close();
  let hasClearAreas = false;
  for (let at = 3; at < pixels.length; at += 4) {
    hasClearAreas ||= pixels[at] < 255;
    pixels[at] = 255;
  }
  if (!hasClearAreas) return picture;
  const frame = new VideoFrame(pixels, { format, codedWidth, codedHeight, timestamp: 0 });
  const canvas = new OffscreenCanvas(codedWidth, codedHeight);
  canvas.getContext('2d')?.drawImage(frame, 0, 0);
  frame.close();
  const file = await canvas.convertToBlob();
  return { name, mimeType: file.type, bytes: new Uint8Array(await file.arrayBuffer()) };
}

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
  makeOpaque: (picture) => makeOpaque(picture).catch(() => picture),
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
