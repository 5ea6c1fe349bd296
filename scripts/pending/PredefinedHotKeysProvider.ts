/*
 * Registers a provider that accepts the hot keys service and installs nothing, so no key gets a
 * handler from here.
 */
import { type ServiceMap, Services } from '../core/services';

/** The hot keys of a new installation. */
interface PendingHotKeysProvider {
  installDefaultHandlers(hotKeys: ServiceMap['hotKeysService']): void;
}

declare module '../core/services' {
  interface ServiceMap {
    PredefinedHotKeysProvider: PendingHotKeysProvider;
  }
}

Services.addFactory('PredefinedHotKeysProvider', () => ({
  installDefaultHandlers: () => {},
}));
