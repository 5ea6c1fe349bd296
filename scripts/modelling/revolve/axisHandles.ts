/*
 * Shows the axis of a revolve as a line with six draggable arrows, and turns drags into a new
 * axis. A press on an arrow sets up an invisible plane, each pointer move is measured on it, and
 * the difference shifts one or both ends; the source is then told the new axis, the picture is
 * placed anew and the owner is notified. The ends are kept without the source's offset, which is
 * applied to the container alone. During a tutorial only the taught arrow can be dragged, and a
 * drag that misses its target is undone.
 */
import {
  BufferAttribute,
  BufferGeometry,
  LineBasicMaterial,
  LineSegments,
  Mesh,
  MeshBasicMaterial,
  Vector3,
} from 'three';
import type { RevolveSource } from '../../../kernel/algorithms/revolve/revolveGeometry';
import { HiddenObject3D } from '../../../kernel/geometry/hiddenObject3D';
import { IntersectionPlane } from '../../../kernel/geometry/intersectionPlane';
import { TransformationGeometry } from '../../../kernel/gizmos/transformationGeometry';
import { markerScale } from '../../../kernel/scene/markerScale';
import { Services } from '../../core/services';
import type { PointerLike } from '../../scene/pointer/interactionService';
import { MARKER_DISTANCE } from '../../selection/pointPicking/pointMarkers';
import { isTutorialPlaying } from '../../tools/tutorialGate';

type Direction = 'x' | 'y';

/** A double arrow that moves one end of the axis, or all of it, along x or y. */
interface Handle {
  mesh: Mesh<BufferGeometry, MeshBasicMaterial>;
  /** 0 and 1 are the ends, 2 the middle. */
  holder: number;
  direction: Direction;
  color: number;
}

const SUBSCRIBER = 'revolve/axisHandles';
const RED = 0xff0000;
const GREEN = 0x00ff00;
const MARKED = 0xffff00;
const AXIS_COLOR = 0x000000;
/** Handles stand beside their place, so that no two lie on each other. */
const BESIDE = 10;

/** Of the workspace: a drag may leave it. */
const DRAG_ROOM = 8;
/** The squared sine of 10°: an arrow that is seen flatter hardly moves, in place of leaping. */
const END_ON = 0.03;

/**
 * Both vectors are scratch space shared by all instances: their values hold only within one call.
 */
const delta = new Vector3();
const middle = new Vector3();

/**
 * Undefined when the plane has no mesh yet or the pointer misses it; the drag then waits for the
 * next move.
 */
const findOnPlane = (event: PointerLike, { _planeMesh }: IntersectionPlane): Vector3 | undefined =>
  _planeMesh && Services.threejsService.getIntersects(event, _planeMesh, false)[0]?.point;

/** Of a plane that holds the arrow's line and turns to the viewer: seen edge-on, it would lose the pointer. */
function findDragNormal(direction: Direction): Vector3 {
  const view = Services.mainService.getViewport().getActiveCamera().getWorldDirection(new Vector3());
  const across = view.clone();
  // Without its part along the arrow, the normal is perpendicular to it, so the plane contains the
  // arrow's line. For x, a view of (0.6, 0, -0.8) gives (0, 0, -0.8), normalized to (0, 0, -1). A
  // view of about (0.99, 0.1, 0.1) leaves a squared length of 0.02, below END_ON, and is used as
  // it is.
  across[direction] = 0;
  return across.lengthSq() < END_ON ? view : across.normalize();
}

/**
 * Even numbers run along x, odd ones along y, and each pair shares a holder: 0 and 1 belong to the
 * first end, 4 and 5 to the middle. Tutorials and the deltas address handles by this number, so
 * the order must stay.
 */
function makeHandle(at: number): Handle {
  const direction: Direction = at % 2 === 0 ? 'x' : 'y';
  const color = direction === 'x' ? RED : GREEN;
  const material = new MeshBasicMaterial({ color, depthTest: false, transparent: true });
  const mesh = new Mesh(TransformationGeometry.doubleArrowGeometry, material);
  // The shape lies along y.
  if (direction === 'x') mesh.rotation.z = Math.PI / 2;
  mesh.position[direction] = BESIDE;
  mesh.scale.set(1.5, 1.8, 1.5);
  mesh.renderOrder = 0.8;
  return { mesh, holder: at >> 1, direction, color };
}

/** The axis as a line with handles at its ends and its middle. Close it when another way to choose the axis begins. */
export class AxisHandles {
  readonly #container = new HiddenObject3D();
  readonly #holders = [0, 1, 2].map(() => new HiddenObject3D());
  readonly #handles = [0, 1, 2, 3, 4, 5].map(makeHandle);
  readonly #line = new LineSegments(
    new BufferGeometry().setAttribute('position', new BufferAttribute(new Float32Array(6), 3)),
    new LineBasicMaterial({ color: AXIS_COLOR, transparent: true, depthTest: false }),
  );
  /**
   * Where the axis ends before the offset is added. The first lies on the side the direction
   * points to.
   */
  readonly #ends: [Vector3, Vector3];
  readonly #detach: () => void;
  #hovered: Handle | undefined;
  /**
   * `last` is the point up to which the drag has been applied; `before` holds copies of the ends
   * for undoing it.
   */
  #drag: { handle: Handle; plane: IntersectionPlane; last: Vector3; before: [Vector3, Vector3] } | undefined;

  constructor(
    private readonly source: RevolveSource,
    /** By handle, all that was dragged since the tool was opened. */
    private readonly deltas: number[],
    private readonly moved: () => void,
  ) {
    const { direction, pivot } = source.axis;
    this.#ends = [1, -1].map((sign) => pivot.clone().addScaledVector(direction, sign * source.size)) as [
      Vector3,
      Vector3,
    ];
    this.#line.renderOrder = 0.8;
    for (const { mesh, holder } of this.#handles) this.#holders[holder].add(mesh);
    this.#container.add(this.#line, ...this.#holders);
    Services.mainService.addToSceneHelpers(this.#container);
    Services.eventManagerService.Transformation.CameraTransformed.subscribe(SUBSCRIBER, () => this.#fitToCamera());
    this.#detach = Services.interactionService.attachGizmoFilters({
      mousemove: (event, context) => {
        if (this.#drag) this.#follow(event);
        else this.#hover(event);
        // A move over empty space stays unmarked, so that others can still use it.
        if (this.#drag || this.#hovered) context.markEventHandled();
      },
      mousedown: (event, context) => {
        if (this.#press(event)) context.markEventHandled();
      },
      mouseup: (_event, context) => {
        // A press that the tutorial refused has started no drag, so its release is left to others.
        if (!this.#drag) return;
        this.#release();
        context.markEventHandled();
      },
    });
    this.place();
  }

  /** After the axis was moved by its offset. */
  place(): void {
    const [first, second] = this.#ends;
    const positions = this.#line.geometry.getAttribute('position');
    positions.setXYZ(0, ...first.toArray());
    positions.setXYZ(1, ...second.toArray());
    positions.needsUpdate = true;
    // Writing positions does not renew the bounding sphere, and with a stale one three.js could
    // cull a line that is in view.
    this.#line.geometry.computeBoundingSphere();
    for (const [at, holder] of this.#holders.entries())
      holder.position.copy(at < 2 ? this.#ends[at] : middle.addVectors(first, second).multiplyScalar(0.5));
    // The offset moves line and arrows together and leaves the ends untouched, so it is not added
    // up over repeated calls.
    this.#container.position.copy(this.source.offset);
    this.#fitToCamera();
  }

  /** Does the drag that the playing tutorial asks for. */
  replay(): void {
    const step = Services.tutorialModeService.getActiveStepData('dragDetail')?.additionalData;
    // Without step data the number is NaN, no handle is found and nothing happens.
    const handle = this.#handles[Number(step?.gizmoId)];
    if (!handle) return;
    this.#move(handle, Number(step?.delta));
    Services.tutorialVisualizationHelperService.hidePreviewCube();
    Services.tutorialModeService.validateDetailGizmoDrag();
  }

  /** Lights up the handle that the playing tutorial wants dragged. */
  markForTutorial(): void {
    for (const handle of this.#handles) handle.mesh.material.color.setHex(this.#colorOf(handle));
  }

  close(): void {
    this.#detach();
    Services.eventManagerService.Transformation.CameraTransformed.unsubscribe(SUBSCRIBER);
    this.#container.removeFromParent();
    this.#line.geometry.dispose();
    // The arrows' geometry is shared through TransformationGeometry and must outlive this
    // instance, so only their materials are disposed of.
    for (const { material } of [this.#line, ...this.#handles.map(({ mesh }) => mesh)]) material.dispose();
    if (isTutorialPlaying()) Services.tutorialVisualizationHelperService.hidePreviewCube();
  }

  /**
   * Undefined outside a tutorial, and when the active step names no existing handle.
   */
  #taught(): { handle: Handle; delta: number } | undefined {
    const step = isTutorialPlaying() && Services.tutorialModeService.getActiveStepData('dragDetail')?.additionalData;
    const handle = step && this.#handles[Number(step.gizmoId)];
    return handle ? { handle, delta: Number(step.delta) } : undefined;
  }

  #colorOf(handle: Handle): number {
    return handle === this.#hovered || handle === this.#taught()?.handle ? MARKED : handle.color;
  }

  #fitToCamera(): void {
    const camera = Services.mainService.getViewport().getActiveCamera();
    // The holders' world matrices have to be current before they are measured against the camera.
    // The second update carries the new scales to the arrows, since raycasting reads world
    // matrices.
    this.#container.updateMatrixWorld(true);
    for (const holder of this.#holders) holder.scale.setScalar(markerScale(camera, holder, MARKER_DISTANCE));
    this.#container.updateMatrixWorld(true);
  }

  #pick(event: PointerLike): { handle: Handle; point: Vector3 } | undefined {
    const meshes = this.#handles.map(({ mesh }) => mesh);
    const [hit] = Services.threejsService.getIntersects(event, meshes, false);
    const handle = this.#handles.find(({ mesh }) => mesh === hit?.object);
    return handle && { handle, point: hit.point };
  }

  #hover(event: PointerLike): void {
    this.#hovered = this.#pick(event)?.handle;
    this.markForTutorial();
  }

  #press(event: PointerLike): boolean {
    const found = event.which === 1 && this.#pick(event);
    if (!found) return false;
    const { handle, point } = found;
    const taught = this.#taught();
    // The press counts as handled, though no drag begins: a wrong arrow stays still during a
    // tutorial.
    if (isTutorialPlaying() && taught?.handle !== handle) return true;
    if (taught) {
      const target = point.clone();
      // The cube marks where the pressed point should end up: pressed at x = 3 with a delta of 5,
      // it is shown at x = 8.
      target[handle.direction] += taught.delta;
      Services.tutorialVisualizationHelperService.showPreviewCube(target);
    }
    // Cloned because dragging changes the ends in place.
    const before = this.#ends.map((end) => end.clone()) as [Vector3, Vector3];
    const plane = new IntersectionPlane().setFromPointAndNormal(point, findDragNormal(handle.direction));
    plane.updatePlaneMesh(Services.mainService.getGridSize() * DRAG_ROOM);
    this.#drag = { handle, plane, last: point.clone(), before };
    return true;
  }

  #isOnTaughtCube(event: PointerLike): boolean {
    const cube = Services.mainService.getTutorialPreviewHelper()._tutorialPreviewCube;
    const isOn = isTutorialPlaying() && Services.threejsService.getIntersects(event, cube, false).length > 0;
    if (isOn) Services.tutorialVisualizationHelperService.highlightCube();
    else if (isTutorialPlaying()) Services.tutorialVisualizationHelperService.cleanCubeHighlight();
    return isOn;
  }

  #isTargetReached = false;

  #follow(event: PointerLike): void {
    if (!this.#drag) return;
    const { handle, plane, last } = this.#drag;
    this.#isTargetReached = this.#isOnTaughtCube(event);
    const cube = Services.mainService.getTutorialPreviewHelper()._tutorialPreviewCube;
    // On the cube its centre replaces the pointer's point. The ways of a drag add up to its last
    // point minus the pressed one, so the arrow has then moved by exactly the taught delta.
    const point = this.#isTargetReached ? cube.position.clone() : findOnPlane(event, plane);
    if (!point) return;
    // Only the part along the arrow counts; the pointer may stray sideways on the plane.
    const way = point[handle.direction] - last[handle.direction];
    last.copy(point);
    this.#move(handle, way);
  }

  #release(): void {
    const drag = this.#drag;
    // Cleared first, so that the drag is over on every path below.
    this.#drag = undefined;
    if (!isTutorialPlaying() || !drag) return;
    if (this.#isTargetReached) Services.tutorialModeService.validateDetailGizmoDrag();
    else {
      // Copied into the existing vectors, then announced like a move, so that source, picture and
      // owner all return to the former axis.
      for (const [at, end] of this.#ends.entries()) end.copy(drag.before[at]);
      this.#tellMove();
    }
    Services.tutorialVisualizationHelperService.hidePreviewCube();
  }

  #move(handle: Handle, way: number): void {
    delta.set(0, 0, 0)[handle.direction] = way;
    // The middle moves both ends by the same way, which keeps the axis's direction; an end alone
    // tilts it.
    const ends = handle.holder === 2 ? this.#ends : [this.#ends[handle.holder]];
    for (const end of ends) end.add(delta);
    this.deltas[this.#handles.indexOf(handle)] += way;
    this.#tellMove();
  }

  #tellMove(): void {
    const [first, second] = this.#ends;
    // From the second end to the first, because the first lies on the direction's positive side.
    // Swapped, the axis would turn round with each move. The source comes first, since the owner
    // computes from it once told.
    this.source.setPivotFromPoints(second, first);
    this.place();
    this.moved();
  }
}
