import { Vector3 } from 'three';
import type { SceneObject } from '../../kernel/geometry/contracts';
import type { IntersectionPlane } from '../../kernel/geometry/intersectionPlane';
import { delay } from '../core/delay';
import { Services } from '../core/services';
import { reasonOf } from '../core/texts';
import type { PointerLike } from '../scene/pointer/interactionService';
import type { DragDescription } from '../ui/toolbars/definitions';
import { DrawingDrop } from './drawingDrop';
import { FloorFromSide } from './floorFromSide';
import { SceneDrop } from './sceneDrop';

/** Places a shape that is dragged from a catalogue into the scene, or into the drawing below the pointer. */
interface DragAndDropService {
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
  setShapePosition(point: Vector3, clamp?: boolean, event?: unknown, skipSnap?: boolean): void;
  getShapeUUID(): string | undefined;
  /** Moves the shape below the pointer; answers the drawing plane there, if a drawing is being made. */
  onMouseHover(event: MouseEvent): IntersectionPlane | undefined;
  /** Drops the shape where it is. */
  onMouseUp(flag: boolean, plane?: IntersectionPlane): Promise<void>;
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

const PREVIEW_PAUSE = 500;

const isDrawing = () => Services.toolsAPI.complexTransform.is('basicDrawing');

/** The point that the playing tutorial asks for, when the pointer is on its cube. */
function findTutorialPoint(event: PointerLike): Vector3 | undefined {
  const { tutorialModeService: player, mainService, threejsService } = Services;
  if (!player.isTutorialMode()) return undefined;
  const position = player.getActiveStepData('dragToScene')?.position;
  const cube = mainService.getTutorialPreviewHelper()._tutorialPreviewCube;
  if (position && threejsService.getIntersects(event, cube, false).length > 0) {
    Services.tutorialVisualizationHelperService.highlightCube();
    return new Vector3().copy(position);
  }
  Services.tutorialVisualizationHelperService.cleanCubeHighlight();
  return undefined;
}

class DragAndDrop implements DragAndDropService {
  #drop: SceneDrop | DrawingDrop | undefined;
  #data: DragDescription | undefined;
  #hasMoved = false;
  readonly #floorFromSide = new FloorFromSide();

  setShape(shape: SceneObject, data: DragDescription, plane?: IntersectionPlane, quiet?: boolean): void {
    this.#take(shape, data);
    if (this.#drop instanceof DrawingDrop) this.#drop.convert(plane, quiet);
  }

  setShapeAsync(shape: SceneObject, data: DragDescription, plane?: IntersectionPlane): Promise<void> | undefined {
    this.#take(shape, data);
    return this.#drop instanceof DrawingDrop ? this.#drop.convertFully(plane) : undefined;
  }

  setShapeParam(): void {
    this.#drop?.measure();
  }

  setLimits(): void {
    // The workspace is read where it counts, on every move: it may change while a shape is dragged.
  }

  setShapePosition(point: Vector3, clamp?: boolean, _event?: unknown, skipSnap?: boolean): void {
    if (clamp) Services.mainService.getWorldAlignBox().clampPoint(point, point);
    this.#drop?.moveTo(point, skipSnap);
  }

  getShapeUUID(): string | undefined {
    return this.#drop?.shape.uuid;
  }

  onMouseHover(event: MouseEvent): IntersectionPlane | undefined {
    const asked = findTutorialPoint(event);
    if (asked) {
      this.#hover(asked);
      return undefined;
    }
    const { threejsService, mainService, drawingService } = Services;
    const planes: IntersectionPlane[] = isDrawing() ? drawingService.getBasicDrawingVisiblePlanes() : [];
    const [hit] = isDrawing()
      ? threejsService.getIntersects(
          event,
          planes.flatMap(({ _planeMesh }) => _planeMesh ?? []),
          false,
        )
      : [mainService.getGrid().auxIntersectionPlanes.XZ, this.#floorFromSide].flatMap((floor) =>
          threejsService.getIntersects(event, floor, false),
        );
    if (!hit) return undefined;
    this.#hover(hit.point.clone());
    return planes.find(({ _planeMesh }) => _planeMesh === hit.object);
  }

  async onMouseUp(_flag: boolean, plane?: IntersectionPlane): Promise<void> {
    const drop = this.#drop;
    const data = this.#data ?? { type: '' };
    this.#hasMoved = false;
    this.#drop = undefined;
    this.#data = undefined;
    await drop?.release(data, plane).catch((error: unknown) => {
      globalThis.reportAppError(error);
      Services.notificationsManager.error(reasonOf(error));
    });
  }

  cancel(): void {
    this.#drop?.cancel();
    this.#drop = undefined;
    this.#data = undefined;
    this.#hasMoved = false;
  }

  getMouseMoved(): boolean {
    return this.#hasMoved;
  }

  addRendererContainerEventListener(type: string, handler: (event: Event) => void): void {
    Services.rendererService.canvas.addEventListener(type, handler);
  }

  removeRendererContainerEventListener(type: string, handler: (event: Event) => void): void {
    Services.rendererService.canvas.removeEventListener(type, handler);
  }

  /** Ends only once the outline is in the drawing: with any other number of planes the user is told, and nothing follows. */
  async addShapeToDrawing(uuid: string): Promise<void> {
    const [plane, another] = Services.drawingService.getBasicDrawingVisiblePlanes();
    if (!plane || another) {
      const { notificationsManager, localizationService } = Services;
      notificationsManager.warning(localizationService.tryResolveString('messages/dragAndDropAlerts/useOnlyOnePlane'));
      return new Promise(() => {});
    }
    const added = this.#drawOutline(uuid, plane);
    // Whoever applies the drawing meanwhile gets it with this outline.
    Services.freehandEngine.landing = added;
    await added;
  }

  async #drawOutline(uuid: string, plane: IntersectionPlane): Promise<void> {
    const { drawingService, sceneCellBrowserService, threejsService, tutorialRecordService } = Services;
    const shape = await sceneCellBrowserService.getFromDndObjects('scene', uuid);
    const original = threejsService.getObjectByUUID(uuid);
    if (!shape || !original) throw new Error(`The scene has no object ${uuid} to draw`);
    this.setShape(shape, { type: 'scene', uuid }, plane);
    this.setShapeParam();
    await delay(PREVIEW_PAUSE);
    this.setShapePosition(original.position.clone(), false, undefined, true);
    await drawingService.mouseReleased();
    if (tutorialRecordService.getTutorialRecordingStatus()) {
      tutorialRecordService.recordDoubleClickOnObject('objectCreate', uuid);
    }
    drawingService.dndCompleted();
  }

  #take(shape: SceneObject, data: DragDescription): void {
    this.#hasMoved = false;
    this.#data = data;
    this.#drop = isDrawing() ? new DrawingDrop(shape) : new SceneDrop(shape);
  }

  #hover(point: Vector3): void {
    this.#hasMoved = true;
    this.setShapePosition(point, true);
  }
}

Services.addFactory('dragAndDropService', () => new DragAndDrop());
