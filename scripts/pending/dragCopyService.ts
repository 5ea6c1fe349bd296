import type { IntersectionPlane } from '../../kernel/mesh/intersectionPlane';
import { Services } from '../core/services';
import type { PointerLike } from '../scene/interactionService';

/** Leaves a copy behind when an object is dragged with a key held. */
interface PendingDragCopy {
  /** Clears the controller's `_transforming` when it is done. */
  beginDragCopy(event: PointerLike, direction?: string, plane?: IntersectionPlane): void;
}

declare module '../core/services' {
  interface ServiceMap {
    dragCopyService: PendingDragCopy;
  }
}

Services.addFactory('dragCopyService', () => ({
  beginDragCopy() {
    Services.mainService.getTransformations()._transforming = false;
  },
}));
