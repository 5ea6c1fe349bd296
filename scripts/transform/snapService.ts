import { type Box3, Matrix4, Vector3 } from 'three';
import { THREEkv } from '../../kernel/base/namespace';
import type { SceneObject } from '../../kernel/geometry/contracts';
import { holdOrigin } from '../../kernel/gizmos/heldOrigin';
import type { AlignmentPoints, CubeSwarm } from '../../kernel/gizmos/rulers/guideCubes';
import { Services } from '../core/services';
import type { UndoRedoOperation } from '../history/undoRedoOperation';
import { measureExactly } from './exactBox';
import { warnOutOfScene } from './outOfSceneDialog';

/** Keeps objects inside the workspace, and finds what stands level. */
interface SnapService {
  /**
   * Moves objects back in, shrinks them where they are larger than the workspace, and answers by how much they moved;
   * false when `extra` is a plane of the grid.
   */
  adjustObjectPositionToGridSize(objects: SceneObject | readonly SceneObject[], extra?: unknown): Vector3 | false;
  adjustPositionToGridSize(extra?: unknown): Vector3 | false;
  /** How far the object will be moved when it is kept; the workspace makes room for one that is too large. */
  findWayInside(object: SceneObject): Vector3;
  /** True when the workspace has grown. `objects` true means those that the undo usage records. */
  performAutoSnapIfEnabled(
    mode: string,
    enlarge?: boolean,
    undoUsage?: UndoRedoOperation,
    objects?: boolean | readonly (SceneObject | string)[],
  ): boolean;
  /** Of the selection's box. The next call refills the list. */
  getSurroundingBoxAlignmentPoints(): AlignmentPoints;
  /** Of all other objects. */
  getObjectsBoxesAlignmentPoints(): AlignmentPoints;
  /** Marks the sides of other objects that a side of the selection is level with. */
  intersectAlignmentCubes(objectCubes: CubeSwarm, selectionCubes: CubeSwarm): void;
}

declare module '../core/services' {
  interface ServiceMap {
    snapService: SnapService;
  }
}

const TOLERANCE = 0.01;
const AXES = ['y', 'x', 'z'] as const;
const SIDES = ['x', 'y', 'z'] as const;
/** These may make objects larger, so the workspace makes room. */
const GROWING = ['scale', 'rotate', 'twist', 'bend', 'taper', 'skew', 'inflate', 'extrusion'];

const sidePoint = new Vector3();

const isSceneObject = (value: unknown): value is SceneObject =>
  value instanceof THREEkv.Mesh || value instanceof THREEkv.Profile;

/** The matrix that brings the objects into the workspace, or undefined when they are in it. */
function findCorrection(objects: readonly SceneObject[]): Matrix4 | undefined {
  const quick = correctionOf(Services.threejsService.getObjectsContainerBox(objects));
  return quick && correctionOf(measureExactly(objects));
}

function correctionOf(box: Box3): Matrix4 | undefined {
  const { size: room } = Services.mainService.getGrid();
  const largest = Math.max(...box.getSize(new Vector3()).toArray());
  const factor = largest > room + TOLERANCE ? room / largest : 1;
  const shift = findShift(box, factor, room);
  if (factor === 1 && shift.lengthSq() === 0) return undefined;
  return new Matrix4().makeScale(factor, factor, factor).setPosition(shift);
}

/** What brings a box that was scaled about the scene's origin into a workspace of that size. */
function findShift(box: Box3, factor: number, room: number): Vector3 {
  const low = Services.mainService.getGrid().setFromOrigin ? 0 : -room / 2;
  const bounds = { x: [low, low + room], y: [0, room], z: [low, low + room] };
  const size = box.getSize(new Vector3());
  const center = box.getCenter(new Vector3());
  const shift = new Vector3();
  for (const axis of AXES) {
    const [start, end] = bounds[axis];
    // The box may still stick out on any axis.
    const [from, to] = [box.min[axis] * factor, box.max[axis] * factor];
    if (size[axis] > room + TOLERANCE && axis !== 'y') shift[axis] = (start + end) / 2 - center[axis] * factor;
    else if (from < start - TOLERANCE) shift[axis] = start - from;
    else if (to > end + TOLERANCE) shift[axis] = end - to;
  }
  return shift;
}

function findWayInside(object: SceneObject): Vector3 {
  const box = measureExactly([object]);
  const room = Math.max(Services.mainService.getGrid().size, ...box.getSize(new Vector3()).toArray());
  return findShift(box, 1, room);
}

function applyCorrection(objects: readonly SceneObject[], correction: Matrix4): void {
  const controller = Services.mainService.getTransformations();
  const selected = Services.threejsService.getSelectedObjects();
  const bringHandles = holdOrigin(
    controller,
    objects.filter((object) => selected.includes(object)),
  );
  for (const object of objects) {
    object.updateMatrix();
    object.matrix.premultiply(correction).decompose(object.position, object.quaternion, object.scale);
    object.updateMatrixWorld();
  }
  bringHandles();
  const { _mesh } = controller._regionParameters;
  if (controller.getSelectionMode() === 'object' || !_mesh || !objects.includes(_mesh)) return;
  controller._regionParameters._min.applyMatrix4(correction);
  controller._regionParameters._max.applyMatrix4(correction);
}

function adjust(given: SceneObject | readonly SceneObject[], extra?: unknown): Vector3 | false {
  const objects = 'uuid' in given ? [given] : [...given];
  const more = isSceneObject(extra) ? [extra] : Array.isArray(extra) ? extra : [];
  const { mainService, eventManagerService } = Services;
  if (more[0] && mainService.isGridIntersectionPlane(more[0])) return false;
  objects.push(...more.filter(isSceneObject));
  if (objects.length === 0) return new Vector3();
  const correction = findCorrection(objects);
  if (!correction) return new Vector3();
  const center = Services.threejsService.getObjectsContainerBox(objects).getCenter(new Vector3()).setY(0);
  applyCorrection(objects, correction);
  mainService.updateHolder();
  const set = mainService.getTransformations()._activeTransformation;
  if (set) {
    set.updateDimensions();
    eventManagerService.updateTextureEditableValues();
  }
  return center.clone().applyMatrix4(correction).sub(center);
}

function resolveObjects(
  objects: boolean | readonly (SceneObject | string)[] | undefined,
  usage: UndoRedoOperation | undefined,
): SceneObject[] {
  const scene = Services.threejsService;
  if (!objects) return [...scene.getSelectedObjects()];
  const named = objects === true ? (usage?.getAffectedObjectsIdentifiers() ?? []) : objects;
  return named
    .map((one) => (typeof one === 'string' ? scene.getObjectByUUID(one) : one))
    .filter((object) => object !== undefined);
}

function performAutoSnap(
  ...[mode, enlarge, usage, given]: Parameters<SnapService['performAutoSnapIfEnabled']>
): boolean {
  const { threejsService, mainService } = Services;
  if (mode === 'cubeSelection') return false;
  const selected = [...threejsService.getSelectedObjects()];
  if (mode === 'move') {
    const way = adjust(selected);
    const showsPlace = mainService.getTransformations()._moveTransformation._mode === 'moveTo';
    if (showsPlace && way && way.lengthSq() > 0) warnOutOfScene();
    return false;
  }
  const isGrowing = GROWING.includes(mode);
  const objects = isGrowing ? selected : resolveObjects(given, usage);
  const hasGrown =
    (isGrowing || enlarge === true) && threejsService.enlargeWorkspaceIfObjectsTooHuge(mode, usage, objects);
  adjust(objects);
  return hasGrown;
}

/** One point per side of the box, beside the gizmo on the other axes. */
function listBoxPoints(box: { min: Vector3; max: Vector3 }, points: AlignmentPoints): void {
  const { _origin } = Services.mainService.getTransformations();
  for (let side = 0; side < 6; side++) {
    const axis = SIDES[side % 3];
    sidePoint.copy(_origin)[axis] = (side % 2 === 0 ? box.min : box.max)[axis];
    points.push(sidePoint.x, sidePoint.y, sidePoint.z, axis);
  }
}

/** Boxes of what is not selected. It stands still while the selection is dragged, so it is measured once. */
class OtherBoxes {
  #boxes: Box3[] = [];
  #drag: unknown;

  read(): readonly Box3[] {
    const { _transforming, _parameters } = Services.mainService.getTransformations();
    if (_transforming && this.#drag === _parameters._objects) return this.#boxes;
    const selected = new Set(Services.threejsService.getSelectedObjects());
    const others = Services.threejsService.getAllRealObjects((object) => !selected.has(object));
    this.#boxes = others.map(({ geometry, matrixWorld }) => {
      geometry.computeWorldBoundingBox(matrixWorld);
      return geometry._worldBoundingBox;
    });
    this.#drag = _parameters._objects;
    return this.#boxes;
  }
}

Services.addFactory('snapService', (): SnapService => {
  const own: AlignmentPoints = [];
  const others: AlignmentPoints = [];
  const otherBoxes = new OtherBoxes();
  return {
    adjustObjectPositionToGridSize: adjust,
    adjustPositionToGridSize: (extra) => adjust([...Services.threejsService.getSelectedObjects()], extra),
    findWayInside,
    performAutoSnapIfEnabled: performAutoSnap,
    getSurroundingBoxAlignmentPoints() {
      own.length = 0;
      listBoxPoints(Services.mainService.getSurroundingBox(), own);
      return own;
    },
    getObjectsBoxesAlignmentPoints() {
      others.length = 0;
      for (const box of otherBoxes.read()) listBoxPoints(box, others);
      return others;
    },
    intersectAlignmentCubes: (objectCubes, selectionCubes) => objectCubes.markLevelWith(selectionCubes),
  };
});
