import type { Bytes } from '../../libs/native/messages';
import { Services } from '../core/services';
import type { LongOperationState } from '../ui/dialogs/longOperationState';

/** Reads local files, telling how far it is. */
interface ReadFileService {
  readTextFile(file: Blob, progress?: LongOperationState): Promise<string>;
  /** One character per byte. */
  readBinaryFile(file: Blob, progress?: LongOperationState): Promise<string>;
  /** Whether anything but plain ASCII is among the first 100 characters. */
  isBinaryFile(file: Blob, callback?: (isBinary: boolean) => void): Promise<boolean>;
}

declare module '../core/services' {
  interface ServiceMap {
    readFileService: ReadFileService;
  }
}

const LOOK_AHEAD = 100;

export const readBytes = async (file: Blob): Promise<Bytes> => new Uint8Array(await file.arrayBuffer());

function read(file: Blob, how: 'readAsText' | 'readAsBinaryString', progress?: LongOperationState): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    progress?.startFiniteOperation('Loading file data', file.size);
    reader.onprogress = ({ lengthComputable, loaded, total }) =>
      progress?.updateFiniteProgress(lengthComputable ? loaded : 0, total);
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader[how](file);
  });
}

const readFileService: ReadFileService = {
  readTextFile: (file, progress) => read(file, 'readAsText', progress),
  readBinaryFile: (file, progress) => read(file, 'readAsBinaryString', progress),
  async isBinaryFile(file, callback) {
    const text = await readFileService.readTextFile(file);
    const isBinary = [...text.slice(0, LOOK_AHEAD)].some((character) => character.charCodeAt(0) > 0x7f);
    if (typeof callback === 'function') callback(isBinary);
    return isBinary;
  },
};

Services.addFactory('readFileService', () => readFileService);
