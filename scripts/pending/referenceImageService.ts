import { Services } from '../core/services';

/** Pictures to model after. */
interface PendingReferenceImages {
  applyDataToReferenceImage(image: object): void;
  /** Shows a stored picture again, where its record says. */
  addReferenceImage(url: string, record: object): Promise<void>;
}

declare module '../core/services' {
  interface ServiceMap {
    referenceImageService: PendingReferenceImages;
  }
}

Services.addFactory('referenceImageService', () => ({
  applyDataToReferenceImage: () => {},
  addReferenceImage: async () => {},
}));
