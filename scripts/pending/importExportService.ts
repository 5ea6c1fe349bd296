import { Services } from '../core/services';
import { standIn } from './standIn';

/** Reads files of other programs. */
interface PendingImport {
  import(target: unknown, files: FileList): Promise<void>;
}

declare module '../core/services' {
  interface ServiceMap {
    importExportService: PendingImport;
  }
}

Services.addFactory('importExportService', () => standIn<PendingImport>('importExportService', {}));
