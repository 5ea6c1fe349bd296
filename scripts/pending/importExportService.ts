/*
 * Registers an exchange service with no members of its own, so calling one of its methods throws
 * an error naming that method.
 */
import { Services } from '../core/services';
import type { ImportExportService } from '../exchange/importExportService';
import { standIn } from './standIn';

Services.addFactory('importExportService', () => standIn<ImportExportService>('importExportService', {}));
