import { type Sprite, Vector3 } from 'three';
import type { Dimension } from '../../../kernel/dimension/dimension';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { IntersectionPlane } from '../../../kernel/geometry/intersectionPlane';
import type { ViewCamera } from '../../../kernel/scene/viewCamera';
import { Services } from '../../core/services';
import type { InteractionFilterContext, PointerLike } from '../../scene/pointer/interactionService';
import { holdPointer } from '../../transform/heldPointer';

/** Distances at which marks have their plain size. */
const CUBE_DISTANCE = 270;
const LABEL_DISTANCE = 450;
const LABEL = { width: 45, height: 30 };
/** Of a label's height; the empty rest would take clicks on the corners behind it. */
const TEXT = { bottom: 0.38, top: 0.8 };
const DRAG_PLANE_SIZE = 30_000;

const place = new Vector3();
const direction = new Vector3();

interface Owned {
  dimension: Dimension;
  object: SceneObject;
}

/** The dimension lies along its label's way, and the pointer is followed on a plane through it. */
function layDragPlane(plane: IntersectionPlane, { dimension, object }: Owned): void {
  const { _vertices: vertices, _type, _dirLabelsLine } = dimension;
  const middle = Math.floor(vertices.length / 2);
  const anchor = vertices[middle].clone();
  if (_type === 'length') {
    direction.subVectors(vertices[vertices.length - 1], vertices[0]);
    anchor.addVectors(vertices[0], vertices[vertices.length - 1]).multiplyScalar(0.5);
  } else direction.subVectors(vertices[middle - 1], vertices[middle]);
  plane._dy.copy(_dirLabelsLine).transformDirection(object.matrixWorld);
  plane._normal.crossVectors(direction.transformDirection(object.matrixWorld), plane._dy).normalize();
  plane._dx.crossVectors(plane._normal, plane._dy);
  plane.updateCenter(anchor.applyMatrix4(object.matrixWorld));
  plane.updatePlaneMesh(DRAG_PLANE_SIZE);
}

/** The dimensions of all objects, as one list: every step of the camera scales them. */
export class StoredDimensions {
  #owned: readonly Owned[] = [];

  refresh(): void {
    this.#owned = Services.threejsService
      .getAllRealObjects()
      .flatMap((object) => object.getDimensions().map((dimension) => ({ dimension: dimension as Dimension, object })));
    this.scale();
  }

  followUnits(): void {
    const units = Services.mainService.getUnits();
    for (const { dimension } of this.#owned) dimension.updateUnits(units);
  }

  readonly scale = (): void => {
    const camera = Services.mainService.getViewport().getActiveCamera();
    for (const owned of this.#owned) scaleToCamera(owned, camera);
  };

  /** The dimension whose label is under the pointer. */
  find(event: PointerLike): Owned | undefined {
    const labels = this.#owned.flatMap(({ dimension, object }) =>
      object.visible && dimension.visible && dimension._previewSprite ? dimension._previewSprite : [],
    );
    const hits = labels.length > 0 ? Services.threejsService.getIntersects(event, labels, false) : [];
    const hit = hits.find(({ uv }) => !uv || (uv.y > TEXT.bottom && uv.y < TEXT.top));
    return hit && this.#owned.find(({ dimension }) => dimension._previewSprite === hit.object);
  }

  /** Moves the label with the pointer until it is let go: one step of the history, unless it never moves. */
  beginDrag(event: PointerLike, context: InteractionFilterContext, { dimension, object }: Owned): void {
    const { undoRedoLogService, threejsService, eventManagerService } = Services;
    const plane = new IntersectionPlane();
    layDragPlane(plane, { dimension, object });
    const measure = (pointer: PointerLike) => {
      const [hit] = threejsService.getIntersects(pointer, plane._planeMesh, false);
      return hit && plane.projectPoint(hit.point.clone()).y;
    };
    const offset = dimension._spriteDelta - (measure(event) ?? dimension._spriteDelta);
    let usage: ReturnType<typeof undoRedoLogService.beginActionForUndo> | undefined;
    const letGo = holdPointer(event);
    const release = () => {
      letGo();
      plane._planeMesh?.geometry.dispose();
      plane._planeMesh?.material.dispose();
      usage?.operationCompleted();
      eventManagerService.undoRedoToolStrokesAmountChanged();
    };
    context.startInteractionWithPreparedHandlerUsingEvent(event, 'measurementsService', {
      mousemove(pointer, execution) {
        execution.skipLayersFlow();
        const height = measure(pointer);
        if (height === undefined) return;
        usage ??= undoRedoLogService.beginActionForUndo('Dimension').dimensionUpdated(dimension);
        dimension.moveLabel(height + offset);
      },
      mouseup(_, execution) {
        execution.completeInteractionAndDetachHandler();
        execution.skipLayersFlow();
        release();
      },
      mouseout(_, execution) {
        execution.completeInteractionAndDetachHandler();
        release();
      },
    });
    context.markEventHandled();
  }
}

function scaleToCamera({ dimension, object }: Owned, camera: ViewCamera): void {
  const cap = camera._workspaceSize / 200 + 2;
  const flat = Math.min(cap, ((camera._workspaceSize / 700) * 500) / (180 * camera.zoom));
  const scaleAt = (point: Vector3, distance: number) =>
    camera.inPerspectiveMode
      ? Math.min(cap, place.copy(point).applyMatrix4(object.matrixWorld).distanceTo(camera.position) / distance)
      : flat;
  for (const child of dimension.children) {
    if ('isCube' in child && child.isCube) {
      const scale = scaleAt(child.position, CUBE_DISTANCE);
      child.scale.setScalar(scale);
      if (camera.inPerspectiveMode) dimension.cubeScale = scale;
    } else if ((child as Sprite).isSprite) {
      const scale = scaleAt(child.position, LABEL_DISTANCE);
      child.scale.set(LABEL.width * scale, LABEL.height * scale, 1);
      if (camera.inPerspectiveMode) dimension.spriteScale = scale;
    }
  }
}
