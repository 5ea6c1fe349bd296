/*
 * Registers a hot key service whose modal mode changes nothing; entering it still returns a
 * function, so callers can invoke the result unconditionally.
 */
import { Services } from '../core/services';
import type { HotKeysService } from '../ui/hotKeysService';
import { standIn } from './standIn';

Services.addFactory('hotKeysService', () =>
  standIn<HotKeysService>('hotKeysService', { enterModalMode: () => () => {}, leaveModalMode: () => {} }),
);
