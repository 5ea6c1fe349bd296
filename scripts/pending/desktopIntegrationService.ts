/*
 * Registers a desktopIntegrationService whose init does nothing and resolves, so callers can await
 * it as usual.
 */
import { Services } from '../core/services';

/** The link to the desktop shell. */
interface PendingDesktopIntegration {
  init(): Promise<void>;
}

declare module '../core/services' {
  interface ServiceMap {
    desktopIntegrationService: PendingDesktopIntegration;
  }
}

Services.addFactory('desktopIntegrationService', () => ({
  init: async () => {},
}));
