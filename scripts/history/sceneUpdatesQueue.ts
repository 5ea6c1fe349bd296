import type { SceneObject } from '../../kernel/geometry/contracts';
import type { SceneTarget } from '../projects/sceneTarget';
import type { UndoRedoOperation } from './undoRedoOperation';

/** Tells the stored project about every change of the scene. */
export interface SceneUpdatesQueue {
  targetSceneChanged(target: SceneTarget): void;
  sceneTokenChanged(token: unknown): void;
  cameraSettingsUpdated(): void;
  gridSettingsUpdated(): void;
  objectAdded(id: string): void;
  objectsAdded(ids: readonly string[]): void;
  objectUpdated(object: SceneObject | string, withGeometry?: boolean): void;
  objectsUpdated(ids: readonly string[], withGeometry?: boolean): void;
  objectRemoved(object: SceneObject | string): void;
  objectsRemoved(ids: readonly string[]): void;
  detectSceneChangesByUndoOperation(operation: UndoRedoOperation): void;
}

declare module '../core/services' {
  interface ServiceMap {
    sceneUpdatesQueue: SceneUpdatesQueue;
  }
}
