import { Services } from '../core/services';
import type { PointerLike } from '../scene/interactionService';
import { standIn } from './standIn';

/** Draws regions out and in. */
interface PendingRegionTransformationService {
  /** From the picked region to the face under the pointer; 0 where there is none. */
  tryCalculateDeltaBasedOnIntersection(event: PointerLike): number;
  /** Answers how far the region has been drawn out altogether. */
  updateInteractiveExtrusion(distance: number, isAbsolute?: boolean, isExact?: boolean, isFromGizmo?: boolean): number;
}

declare module '../core/services' {
  interface ServiceMap {
    regionTransformationService: PendingRegionTransformationService;
  }
}

Services.addFactory('regionTransformationService', () =>
  standIn<PendingRegionTransformationService>('regionTransformationService', {
    tryCalculateDeltaBasedOnIntersection: () => 0,
    updateInteractiveExtrusion: () => 0,
  }),
);
