import { workerScope } from '../../kernel/base/workerScope';

/** Requests to the folder of building models; an answer names the file that was asked for. */
type FolderRequest =
  | { type: 'fs.read'; file: string }
  | { type: 'fs.write'; file: string; data: Uint8Array | ArrayBuffer }
  | { type: 'fs.list' }
  | { type: 'fs.remove'; file: string }
  | { type: 'execute'; data: Uint8Array; typeName: string };

const scope = workerScope<FolderRequest, object>();

const files = new Map<string, ArrayBuffer>();

function read(file: string): void {
  const content = files.get(file);
  if (!content) throw new Error(`The file "${file}" does not exist.`);
  const buffer = content.slice(0);
  scope.postMessage({ file, buffer }, [buffer]);
}

scope.onmessage = ({ data: request }) => {
  switch (request.type) {
    case 'fs.read':
      return read(request.file);
    case 'fs.write':
      return void files.set(request.file, new Uint8Array(request.data).slice().buffer);
    case 'fs.list':
      return scope.postMessage({ files: [...files.keys()] });
    case 'fs.remove':
      return void files.delete(request.file);
    case 'execute':
      throw new Error(`Building models cannot be worked on: nothing here answers "${request.typeName}".`);
  }
};
