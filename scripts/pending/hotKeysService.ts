import { Services } from '../core/services';

/** Which key does what. */
interface PendingHotKeys {
  enterModalMode(): void;
}

declare module '../core/services' {
  interface ServiceMap {
    hotKeysService: PendingHotKeys;
  }
}

Services.addFactory('hotKeysService', () => ({
  enterModalMode: () => {},
}));
