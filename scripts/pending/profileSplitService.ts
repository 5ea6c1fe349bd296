import type { SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';

/** Cuts a sketch along the box of the cube selection. */
interface PendingSplit {
  cutBasedOnOffsets(): void;
  /** The object as it was before the cut. */
  getGeometrySource(): SceneObject | undefined;
}

declare module '../core/services' {
  interface ServiceMap {
    profileSplitService: PendingSplit;
  }
}

Services.addFactory('profileSplitService', () => ({
  cutBasedOnOffsets: () => {},
  getGeometrySource: () => undefined,
}));
