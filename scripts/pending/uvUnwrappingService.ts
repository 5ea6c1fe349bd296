import { Services } from '../core/services';

/** The flat layout of an object's faces. */
interface PendingUvUnwrapping {
  /** An object is unwrapped, and its layout fills the first view. */
  isActive(): boolean;
  /** A picture of the layout. */
  getImage(width?: number, height?: number, transparentBackground?: boolean): Promise<Blob>;
}

declare module '../core/services' {
  interface ServiceMap {
    uvUnwrappingService: PendingUvUnwrapping;
  }
}

Services.addFactory('uvUnwrappingService', () => ({
  isActive: () => false,
  getImage: async () => {
    throw new Error('No object is unwrapped.');
  },
}));
