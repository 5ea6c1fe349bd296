import type { Mesh } from 'three';
import type { FileMap } from '../../libs/assimp/contracts';

declare global {
  /** The address of the printer list. */
  var ALL_PRINTERS: string;
  var ASSIMP_WORKER_PATH: string;
  /** The name of the build folder. */
  var deployment_id: string;
  var importFiles: (files: FileMap) => Promise<Mesh[]>;
}

export const PRINTER_KEY = 'Slicer3.Printer';
/** A hand-off that waits while the user chooses a printer. */
export const OBJECTS_ID_KEY = 'Slicer3.ObjectsId';

export const inBuildFolder = (file: string) => `${deployment_id}/${file}`;

export const randomId = (base = 36) => Math.random().toString(base).slice(2);

export function download(content: BlobPart, fileName: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(new Blob([content], { type: 'application/octet-stream' }));
  link.download = fileName;
  link.click();
  // The browser reads the file after this turn; large ones take a while.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}
