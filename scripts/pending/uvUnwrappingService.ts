import { Services } from '../core/services';
import type { MaterialRecord } from '../materials/material/materialRecords';

/** The flat layout of an object's faces. */
interface PendingUvUnwrapping {
  /** An object is unwrapped, and its layout fills the first view. */
  isActive(): boolean;
  /** The Material tool has opened with these looks. */
  prepareData(records: readonly MaterialRecord[]): void;
  deactivate(): void;
  removePreviews(): void;
  /** A picture of the layout. */
  getImage(width?: number, height?: number, transparentBackground?: boolean): Promise<Blob>;
  /** Islands of the layout are being picked. */
  isUnwrappingPartSelectionActive(): boolean;
  isMouseOnViewport0(): boolean;
  handleFrustumSelection(x1: number, y1: number, x2: number, y2: number): void;
}

declare module '../core/services' {
  interface ServiceMap {
    uvUnwrappingService: PendingUvUnwrapping;
  }
}

Services.addFactory('uvUnwrappingService', () => ({
  isActive: () => false,
  prepareData: () => {},
  deactivate: () => {},
  removePreviews: () => {},
  isUnwrappingPartSelectionActive: () => false,
  isMouseOnViewport0: () => false,
  handleFrustumSelection: () => {},
  getImage: async () => {
    throw new Error('No object is unwrapped.');
  },
}));
