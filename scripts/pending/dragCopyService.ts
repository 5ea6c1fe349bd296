import { Services } from '../core/services';
import type { DragCopyService } from '../selection/dragCopyService';
import { standIn } from './standIn';

/** A press with a modifier key held stays an ordinary press. */
Services.addFactory('dragCopyService', () =>
  standIn<DragCopyService>('dragCopyService', {
    beginDragCopy() {
      Services.mainService.getTransformations()._transforming = false;
    },
    copySelected: async () => [],
  }),
);
