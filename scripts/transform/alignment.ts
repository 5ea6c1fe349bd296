import { type Box3, type Object3D, Vector3 } from 'three';
import type { PlainPoint, SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import { tryChange } from '../tools/toolBackup';
import { BoxPoint, type BoxPointRecord, listBoxRecords } from './boxPoints';
import { measureExactly } from './exactBox';
import { warnOutOfScene } from './outOfSceneDialog';
import { describeObjects, haveLeft } from './transformationHistory';

const AXES = ['x', 'y', 'z'] as const;

/** A place on a box that objects are aligned to. */
export class AlignPoint extends BoxPoint {
  protected override readonly texts = 'align-points';

  isNone(): boolean {
    return this.id === 'none-none' || Number.isNaN(this.x + this.y + this.z);
  }

  clone(): AlignPoint {
    return new AlignPoint(this);
  }
}

/** What objects are aligned to: the grid, or another object. */
export class AlignReference {
  readonly id: string;
  readonly isGrid: boolean;
  readonly isObject: boolean;
  readonly name: string;
  readonly label: string;
  readonly value: string;
  highlighted = false;
  declare readonly target: Object3D | { uuid: string; img?: string | null };

  constructor(object?: SceneObject) {
    this.isGrid = !object;
    this.isObject = !!object;
    this.id = this.value = object?.uuid ?? 'grid';
    this.name = this.label = object?.name ?? 'Grid';
    // Lists of references are copied into panels: the target must not come along.
    const target = object ? { uuid: object.uuid, img: object.img } : Services.mainService.getGrid();
    Object.defineProperty(this, 'target', { value: target, enumerable: false });
  }

  getBox(): Box3 {
    const object = this.isObject && Services.threejsService.getObjectByUUID(this.id);
    return object ? measureExactly([object]) : Services.mainService.getGrid().worldBoundingBox;
  }
}

/** Lays the selection level with a box. */
export class Alignment {
  readonly none = new AlignPoint({ layer: 'none', position: 'none', x: Number.NaN, y: Number.NaN, z: Number.NaN });
  readonly points: readonly AlignPoint[] = [
    this.none,
    ...listBoxRecords().map((record: BoxPointRecord) => new AlignPoint(record).setFromLayer().setFromPosition()),
  ];
  #grid: AlignReference | undefined;

  get grid(): AlignReference {
    this.#grid ??= new AlignReference();
    return this.#grid;
  }

  getPoint(point: AlignPoint | string): AlignPoint {
    if (point instanceof AlignPoint) return point;
    return this.points.find(({ id }) => id === point) ?? this.none;
  }

  getReference(object?: SceneObject | string): AlignReference {
    const found = typeof object === 'string' ? Services.threejsService.getObjectByUUID(object) : object;
    return found ? new AlignReference(found) : this.grid;
  }

  listReferences(): AlignReference[] {
    const scene = Services.threejsService;
    const selected = new Set(scene.getSelectedObjects());
    const others = scene.getAllRealObjects((object) => !selected.has(object) && !scene.isLocked(object));
    return [this.grid, ...others.map((object) => new AlignReference(object))];
  }

  /** The place on the grid's box that is nearest to the selection's bottom. */
  findClosestPoint(): AlignPoint {
    const { min, center } = Services.mainService.getSurroundingBox();
    const bottom = new Vector3(center.x, min.y, center.z);
    const box = this.grid.getBox();
    const middle = box.getCenter(new Vector3());
    const half = box.getSize(new Vector3()).multiplyScalar(0.5);
    const distanceOf = (point: AlignPoint) => point.toVector3().multiply(half).add(middle).distanceTo(bottom);
    return this.points.slice(1).reduce((best, point) => (distanceOf(point) < distanceOf(best) ? point : best));
  }

  /** How far the middle of the selection is from being aligned: inside the workspace, or beside an object. */
  computeOffset(position: PlainPoint, reference: AlignReference, point: AlignPoint): Vector3 {
    const half = Services.mainService.getSurroundingBox().size().multiplyScalar(0.5);
    return new Vector3(position.x, position.y, position.z).sub(findTarget(reference, half, point));
  }

  alignSelection(
    reference: AlignReference,
    at: AlignPoint | string,
    extra = new Vector3(),
    separately = false,
  ): boolean {
    const point = this.getPoint(at);
    if (point.isNone()) return false;
    const { mainService, threejsService, regionSelectionService, undoRedoLogService, eventManagerService } = Services;
    const controller = mainService.getTransformations();
    mainService.getGrid().updateWorldBoundingBox();
    const objects = [...threejsService.getSelectedObjects()];
    const usage = undoRedoLogService.beginCurrentToolUsageForUndo('align');
    usage.selectionUpdated(objects, regionSelectionService.getAllSelectionIds());
    const hadParts = regionSelectionService.hasSelection();
    if (hadParts) regionSelectionService.deselectRegions();
    controller.offsetPivotPosition(new Vector3());
    usage.captureTransformationUpdate(objects);
    const before = describeObjects(objects, false);
    const move = () => {
      const groups = separately ? objects.map((object) => [object]) : [objects];
      const target = findTarget(reference, findHalfSize(reference, objects, groups), point).add(extra);
      for (const group of groups) moveTo(group, target);
      const way = Services.snapService.adjustObjectPositionToGridSize(objects);
      // Under an object on the floor there is no room, which is nothing that the user has typed.
      if (way && way.lengthSq() > 0 && extra.lengthSq() > 0) warnOutOfScene();
    };
    if (!tryChange(objects, move)) return false;
    setTimeout(() => eventManagerService.objectTransformationCompleted());
    eventManagerService.sceneUpdated();
    mainService.updateHolder();
    if (hadParts || haveLeft(before)) usage.operationCompleted();
    eventManagerService.objectTransformationCompleted(false);
    controller.updateVertexVisualization(regionSelectionService.getActivePickingModeName());
    return true;
  }
}

/** Objects that are moved one by one all end with their middles at one place; against a wall the largest touches it. */
function findHalfSize(
  { isGrid }: AlignReference,
  objects: readonly SceneObject[],
  groups: readonly (readonly SceneObject[])[],
): Vector3 {
  const sizes = (isGrid ? groups : [objects]).map((group) => measureExactly(group).getSize(new Vector3()));
  return sizes.reduce((largest, size) => largest.max(size)).multiplyScalar(0.5);
}

function moveTo(objects: readonly SceneObject[], target: Vector3): void {
  const way = target.clone().sub(measureExactly(objects).getCenter(new Vector3()));
  for (const object of objects) {
    object.position.add(way);
    object.updateMatrix();
    object.updateMatrixWorld();
  }
}

/** Where the middle of an aligned box of that half size is. */
function findTarget(reference: AlignReference, half: Vector3, point: AlignPoint): Vector3 {
  const { min, max } = reference.isGrid ? Services.mainService.getWorldAlignBox() : reference.getBox();
  const target = new Vector3();
  for (const axis of AXES) {
    const outwards = reference.isGrid ? -half[axis] : half[axis];
    if (point[axis] > 0) target[axis] = max[axis] + outwards;
    else if (point[axis] < 0) target[axis] = min[axis] - outwards;
    else target[axis] = (min[axis] + max[axis]) / 2;
  }
  return target;
}
