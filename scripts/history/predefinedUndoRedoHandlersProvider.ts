import { Services } from '../core/services';
import { dimensionHandlers } from './dimensionHandlers';
import { objectHandlers } from './objectHandlers';
import { sceneHandlers } from './sceneHandlers';
import type { ChangeHandlers, RefreshRequests, UndoRedoService } from './undoRedoService';

/** A kind of change with its way back and what is refreshed after it. */
export type HandlerRow = readonly [id: string, handlers: ChangeHandlers, requests: RefreshRequests];

declare module '../core/services' {
  interface ServiceMap {
    /** Teaches the undo service the changes that the program itself makes. */
    predefinedUndoRedoHandlersProvider: (undoRedoService: UndoRedoService) => void;
  }
}

Services.addConstant('predefinedUndoRedoHandlersProvider', (undoRedoService) => {
  for (const [id, handlers, requests] of [...objectHandlers, ...sceneHandlers, ...dimensionHandlers]) {
    undoRedoService.registerUndoRedoChangesHandler(id, handlers, requests);
  }
});
