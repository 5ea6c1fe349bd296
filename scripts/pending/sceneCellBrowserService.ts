import { Services } from '../core/services';
import type { DeclaredPrimitive } from '../tools/predefinedToolsProvider';

/** The catalogue of shapes. */
interface PendingCatalogue {
  getPrimitives(): Readonly<Record<string, DeclaredPrimitive>>;
}

declare module '../core/services' {
  interface ServiceMap {
    sceneCellBrowserService: PendingCatalogue;
  }
}

Services.addFactory('sceneCellBrowserService', () => ({
  getPrimitives: () => ({}),
}));
