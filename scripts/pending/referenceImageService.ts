import { Services } from '../core/services';

/** Pictures to model after. */
interface PendingReferenceImages {
  applyDataToReferenceImage(image: object): void;
}

declare module '../core/services' {
  interface ServiceMap {
    referenceImageService: PendingReferenceImages;
  }
}

Services.addFactory('referenceImageService', () => ({
  applyDataToReferenceImage: () => {},
}));
