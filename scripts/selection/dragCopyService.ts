import type { PlainPoint } from '../../kernel/geometry/contracts';
import type { IntersectionPlane } from '../../kernel/geometry/intersectionPlane';
import { Services } from '../core/services';
import type { UndoRedoOperation } from '../history/undoRedoOperation';
import type { HandlerCallbacks, PointerLike } from '../scene/pointer/interactionService';
import { Copies, canCopySelection, copySelected } from './dragCopy/copies';
import { CopyDrag } from './dragCopy/copyDrag';
import { controller } from './regions/regionRecord';

/** Copies the selected objects by dragging them. */
interface DragCopyService {
  /**
   * Direction and plane come with a drag of the move handles. Answers the handlers for the caller's interaction, unless
   * no drag began. Clears the controller's `_transforming` when it is done.
   */
  beginDragCopy(event: PointerLike, direction?: string, plane?: IntersectionPlane): HandlerCallbacks | undefined;
  copySelected(undoAction?: UndoRedoOperation): Promise<{ uuid: string }[]>;
  dragCopyFromAutoPlay(step: { delta: PlainPoint }): Promise<void>;
}

declare module '../core/services' {
  interface ServiceMap {
    dragCopyService: DragCopyService;
  }
}

async function dragCopyFromAutoPlay({ delta }: { delta: PlainPoint }): Promise<void> {
  const copies = new Copies();
  copies.moveBy(delta);
  if (!(await copies.waitUntilMade())) return;
  copies.keep();
  Services.tutorialModeService.stepCompleted();
}

Services.addFactory('dragCopyService', (): DragCopyService => {
  let drag: CopyDrag | undefined;
  const end = () => {
    drag = undefined;
    controller()._transforming = false;
    // Else the next typed value would count from the way of this drag.
    controller()._moveTransformation.updateDimensions();
    Services.eventManagerService.updateTransformationValue();
  };
  return {
    beginDragCopy(event, direction, plane) {
      if (drag) return undefined;
      try {
        drag = canCopySelection() ? new CopyDrag(event, direction, plane) : undefined;
        return drag?.handlers;
      } finally {
        if (drag) void drag.ended.then(end);
        else end();
      }
    },
    copySelected,
    dragCopyFromAutoPlay,
  };
});
