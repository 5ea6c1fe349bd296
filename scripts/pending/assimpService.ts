/*
 * Registers assimpService through standIn, with no members supplied here.
 */
import { Services } from '../core/services';
import type { AssimpService } from '../exchange/assimpService';
import { standIn } from './standIn';

Services.addFactory('assimpService', () => standIn<AssimpService>('assimpService', {}));
