import { Services } from '../core/services';

/** The list of the editor's features. */
interface PendingFeatures {
  integrateFeaturesDataToDictionaries(): Promise<void>;
}

declare module '../core/services' {
  interface ServiceMap {
    featuresManager: PendingFeatures;
  }
}

Services.addFactory('featuresManager', () => ({
  integrateFeaturesDataToDictionaries: async () => {},
}));
