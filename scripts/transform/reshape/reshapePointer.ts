import { Vector3 } from 'three';
import { IntersectionPlane } from '../../../kernel/geometry/intersectionPlane';
import { Services } from '../../core/services';
import type {
  InteractionExecutionContext,
  InteractionFilterContext,
  PointerLike,
} from '../../scene/pointer/interactionService';
import { holdPointer } from '../heldPointer';
import type { ReshapeControlPoint } from './pathTransforms';
import { lookDirection, type ReshapeSession } from './reshapeSession';
import { ReshapeStep } from './reshapeStep';

const LEFT = 1;
/** The least cosine between the view and the plane's normal: on a plane that is seen flatter, points leap. */
const EDGE_ON = 0.25;
const dragPlane = new IntersectionPlane();

const movingWith = (point: ReshapeControlPoint, session: ReshapeSession) =>
  session.connectsSimilar ? point.relations : [point];

/** A control point from the press to the release: one step of the history, unless it never moves. */
class ControlPointDrag {
  #step: ReshapeStep | undefined;
  readonly #letGo: () => void;

  constructor(
    private readonly session: ReshapeSession,
    private readonly point: ReshapeControlPoint,
    press: PointerLike,
  ) {
    const look = lookDirection();
    const { _normal } = point.transformationObject.plane;
    const normal = Math.abs(look.dot(_normal)) < EDGE_ON ? look : _normal;
    dragPlane.setFromPointAndNormal(point.getWorldPosition(new Vector3()), normal);
    dragPlane.updatePlaneMesh(2 * Services.mainService.getGridSize());
    this.#letGo = holdPointer(press);
  }

  readonly move = (event: PointerLike, context: InteractionExecutionContext): void => {
    context.skipLayersFlow();
    const { session, point } = this;
    const [hit] = Services.threejsService.getIntersects(event, dragPlane._planeMesh, false);
    // After a failure the control points are gone.
    if (!hit || !session.object || !point.parent) return;
    this.#step ??= this.#begin(new ReshapeStep(session.object));
    if (!session.attempt(this.#step, () => this.#dragControlPoint(hit.point))) this.#step = undefined;
  };

  readonly release = (_: PointerLike, context: InteractionExecutionContext): void => {
    context.completeInteractionAndDetachHandler();
    context.skipLayersFlow();
    this.#letGo();
    const step = this.#step;
    if (!step) return;
    this.session.attempt(step, () => step.complete());
    Services.mainService.getSurroundingBox().visible = false;
  };

  #begin(step: ReshapeStep): ReshapeStep {
    Services.mainService.getTransformations().removeVertexVisualization();
    Services.mainService.getSurroundingBox().visible = false;
    return step;
  }

  #dragControlPoint(target: Vector3): void {
    const way = this.session.controls.holder.worldToLocal(target).sub(this.point.position);
    const [dragged, ...related] = movingWith(this.point, this.session);
    for (const { position } of [dragged, ...related]) position.add(way);
    const measures = dragged.transformationObject.transform();
    for (const { transformationObject } of related) transformationObject.transform(...(measures ?? []));
    this.session.labels.show(measures);
  }
}

/** What the pointer does in the view: it drags control points, or picks paths. What it misses goes on to the camera. */
export class ReshapePointer {
  dragsControlPoints = true;

  constructor(private readonly session: ReshapeSession) {}

  installMouseFilters(): void {
    Services.interactionService.layers.tool.setFilters({
      mousemove: (event) => this.#hover(event),
      mousedown: (event, context) => {
        if (event.which !== LEFT) return;
        if (this.dragsControlPoints) this.#grab(event, context);
        else this.#pickPath(event, context);
      },
      // A click beside a path must not change what is picked of the object.
      mouseup: (_, context) => void (this.dragsControlPoints || context.markEventHandled()),
    });
  }

  removeMouseFilters(): void {
    for (const name of ['mousedown', 'mousemove', 'mouseup'] as const)
      Services.interactionService.layers.tool.removeFilter(name);
  }

  #hover(event: PointerLike): void {
    const point = this.session.controls.pick(event);
    this.session.controls.hover(point ? movingWith(point, this.session) : []);
  }

  #grab(event: PointerLike, context: InteractionFilterContext): void {
    const point = this.session.controls.pick(event);
    if (!point) return;
    const { move, release } = new ControlPointDrag(this.session, point, event);
    context.startInteractionWithPreparedHandlerUsingEvent(event, 'reshapeService', {
      mousemove: move,
      mouseup: release,
      mouseout: release,
    });
  }

  #pickPath(event: PointerLike, context: InteractionFilterContext): void {
    const path = this.session.lines.pick(event);
    if (path) context.markEventHandled();
    if (path?.isClear) {
      path.selection = !path.selection;
      this.session.select(path, path.selection);
    }
    Services.eventManagerService.reshapeSelectionChanged();
  }
}
