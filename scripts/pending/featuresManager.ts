import { Services } from '../core/services';

/** The list of the editor's features. */
interface PendingFeatures {
  integrateFeaturesDataToDictionaries(): Promise<void>;
  /** The address of a feature's help video, if it has one. */
  getFeatureTooltipVideoData(featureId: string): string | undefined;
}

declare module '../core/services' {
  interface ServiceMap {
    featuresManager: PendingFeatures;
  }
}

Services.addFactory('featuresManager', () => ({
  integrateFeaturesDataToDictionaries: async () => {},
  getFeatureTooltipVideoData: () => undefined,
}));
