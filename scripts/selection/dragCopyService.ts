import type { PlainPoint } from '../../kernel/geometry/contracts';
import type { IntersectionPlane } from '../../kernel/geometry/intersectionPlane';
import type { UndoRedoOperation } from '../history/undoRedoOperation';
import type { PointerLike } from '../scene/interactionService';

/** Copies the selected objects by dragging them. */
export interface DragCopyService {
  /** Direction and plane come with a drag of the move handles. Clears the controller's `_transforming` when it is done. */
  beginDragCopy(event: PointerLike, direction?: string, plane?: IntersectionPlane): void;
  copySelected(undoAction?: UndoRedoOperation): Promise<{ uuid: string }[]>;
  dragCopyFromAutoPlay(step: { delta: PlainPoint }): Promise<void>;
}

declare module '../core/services' {
  interface ServiceMap {
    dragCopyService: DragCopyService;
  }
}
