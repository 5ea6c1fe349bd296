import type { SceneObject } from '../../kernel/geometry/contracts';
import type { IntersectionPlane } from '../../kernel/mesh/intersectionPlane';
import type { DragDescription } from '../ui/toolbars/definitions';

/** Places a shape that is dragged from a catalogue into the scene, or into the drawing below the pointer. */
export interface DragAndDropService {
  /** A quiet one doesn't announce again that it converts the shape for a drawing. */
  setShape(shape: SceneObject, data: DragDescription, plane?: IntersectionPlane, quiet?: boolean): void;
  setShapeAsync(
    shape: SceneObject,
    data: DragDescription,
    plane?: IntersectionPlane,
    quiet?: boolean,
  ): Promise<void> | undefined;
  /** Takes the measures of the shape. */
  setShapeParam(): void;
  /** Keeps the shape inside the workspace as it is now. */
  setLimits(): void;
  setShapePosition(
    point: { x: number; y: number; z: number },
    clamp?: boolean,
    event?: unknown,
    skipSnap?: boolean,
  ): void;
  getShapeUUID(): string | undefined;
  /** Moves the shape below the pointer; answers the drawing plane there, if a drawing is being made. */
  onMouseHover(event: MouseEvent): IntersectionPlane | undefined;
  /** Drops the shape where it is. */
  onMouseUp(flag: boolean, plane?: IntersectionPlane): void;
  /** Takes the shape out of the scene again, also one that is still being added. */
  cancel(): void;
  getMouseMoved(): boolean;
  addRendererContainerEventListener(type: string, handler: (event: Event) => void): void;
  removeRendererContainerEventListener(type: string, handler: (event: Event) => void): void;
  addShapeToDrawing(uuid: string): Promise<void>;
}

declare module '../core/services' {
  interface ServiceMap {
    dragAndDropService: DragAndDropService;
  }
}
