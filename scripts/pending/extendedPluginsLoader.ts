/*
 * Registers a plugin loader whose method resolves without doing any work, so code that awaits it
 * simply continues.
 */
import { Services } from '../core/services';

/** The installed plugins. */
interface PendingPluginsLoader {
  ensureCorePluginInstalled(): Promise<void>;
}

declare module '../core/services' {
  interface ServiceMap {
    extendedPluginsLoader: PendingPluginsLoader;
  }
}

Services.addFactory('extendedPluginsLoader', () => ({
  ensureCorePluginInstalled: async () => {},
}));
