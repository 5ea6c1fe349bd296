import { Box3, type Object3D, Vector3 } from 'three';
import type { PlainPoint, SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import { tryChange } from '../tools/toolBackup';
import { BoxPoint, type BoxPointRecord, listBoxRecords } from './boxPoints';
import type { ExactTransformation } from './exactTransformation';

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
    if (!object) return Services.mainService.getGrid().worldBoundingBox;
    const { geometry, matrixWorld } = object;
    if (!geometry.boundingBox) geometry.computeBoundingBox();
    return (geometry.boundingBox ?? new Box3()).clone().applyMatrix4(matrixWorld);
  }
}

/** Lays the selection level with a box. */
export class Alignment {
  readonly #exact: ExactTransformation;
  readonly none = new AlignPoint({ layer: 'none', position: 'none', x: Number.NaN, y: Number.NaN, z: Number.NaN });
  readonly points: readonly AlignPoint[] = [
    this.none,
    ...listBoxRecords().map((record: BoxPointRecord) => new AlignPoint(record).setFromLayer().setFromPosition()),
  ];
  #grid: AlignReference | undefined;

  constructor(exact: ExactTransformation) {
    this.#exact = exact;
  }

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

  /** How far a position is from being aligned: inside the workspace, or beside an object. */
  computeOffset(position: PlainPoint, reference: AlignReference, point: AlignPoint): Vector3 {
    const { mainService, threejsService } = Services;
    const half = mainService.getSurroundingBox().size().multiplyScalar(0.5);
    const box = reference.isGrid ? mainService.getWorldAlignBox() : reference.getBox();
    const middle = reference.isGrid
      ? mainService.getGridOrigin()
      : threejsService.getObjectByUUID(reference.id)?.position;
    const aligned = new Vector3();
    for (const axis of AXES) {
      const inwards = reference.isGrid ? half[axis] : -half[axis];
      if (point[axis] < 0) aligned[axis] = box.min[axis] + inwards;
      else if (point[axis] > 0) aligned[axis] = box.max[axis] - inwards;
      else aligned[axis] = middle?.[axis] ?? 0;
    }
    return new Vector3(position.x, position.y, position.z).sub(aligned);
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
    const box = reference.getBox();
    const usage = undoRedoLogService.beginCurrentToolUsageForUndo('align');
    usage.selectionUpdated(objects, regionSelectionService.getAllSelectionIds());
    if (regionSelectionService.hasSelection()) regionSelectionService.deselectRegions();
    controller.offsetPivotPosition(new Vector3());
    const options = { undoUsage: usage, noCompletionBroadcast: true, noAutoSnap: true };
    const move = () => {
      mainService.updateHolder();
      controller._moveTransformation.updateDimensions();
      const half = controller._surroundingBox.size().multiplyScalar(0.5);
      this.#exact.transform(findTarget(box, half, point).add(extra), 'move', options);
      Services.snapService.performAutoSnapIfEnabled('move', false, usage, objects);
    };
    usage.captureTransformationUpdate(objects);
    if (!tryChange(objects, separately ? () => forEachAlone(objects, move) : move)) return false;
    setTimeout(() => eventManagerService.objectTransformationCompleted());
    eventManagerService.sceneUpdated();
    mainService.updateHolder();
    usage.operationCompleted();
    eventManagerService.objectTransformationCompleted(false);
    controller.updateVertexVisualization(regionSelectionService.getActivePickingModeName());
    return true;
  }
}

/** Selects one object after the other, and then all of them again. */
function forEachAlone(objects: readonly SceneObject[], act: () => void): void {
  const { threejsService } = Services;
  threejsService.deselectObjects(objects.map(({ uuid }) => uuid));
  try {
    for (const object of objects) {
      threejsService.selectObject(object);
      act();
      threejsService.deselectObject(object);
    }
  } finally {
    threejsService.selectObjects(objects);
  }
}

function findTarget({ min, max }: Box3, half: Vector3, point: AlignPoint): Vector3 {
  const target = new Vector3();
  for (const axis of AXES) {
    if (point[axis] > 0) target[axis] = max[axis] + half[axis];
    else if (point[axis] < 0) target[axis] = min[axis] - half[axis];
    else target[axis] = (min[axis] + max[axis]) / 2;
  }
  return target;
}
