import type { Vector3 } from 'three';
import { DrawingPlane, type DrawingPlaneType } from '../../kernel/drawing/drawingPlane';
import { findFreeName } from '../core/freeName';
import { Services } from '../core/services';

const DEFAULT_PLANES = [
  ['xz', 'Bottom / Top'],
  ['xy', 'Back / Front'],
  ['yz', 'Left / Right'],
] as const;
/** What the names of copies begin with. */
const SHORT_NAMES: Readonly<Record<string, string | undefined>> = {
  'Bottom / Top': 'B/T_',
  'Left / Right': 'L/R_',
  'Back / Front': 'B/F_',
};

const BASED = ['_basedPosition', '_basedDX', '_basedDY', '_basedNormal'] as const;

/** A plane as a recorded tutorial keeps it. */
export interface StoredPlane {
  planeId: string;
  name: string;
  type: DrawingPlaneType;
  isVisible: boolean;
  isDefaultPlane: boolean;
  visibleChangeTime: number;
  rotateX: number;
  rotateY: number;
  offset: number;
  /** Position, both axes and normal of a custom plane at rest. */
  based: number[];
}

let planeCount = 0;

function makePlane(
  type: DrawingPlaneType,
  name: string,
  isDefault: boolean,
  isVisible: boolean,
  id: string,
): DrawingPlane {
  const { mainService } = Services;
  const [size, step] = [mainService.getGridSize(), mainService.getGridStep()];
  return new DrawingPlane(type, id, name, isDefault, isVisible, size, step, mainService.getUnits());
}

/** The planes that a tool works on; the list is live and always the same. */
export class PlaneRegistry {
  readonly planes: DrawingPlane[] = [];
  #customPlanes = 0;

  /** Leaves the three default planes, of which the floor shows. */
  reset(): void {
    this.#customPlanes = 0;
    this.planes.length = 0;
    this.bringBackDefaults();
  }

  /** Those that were removed can be shown again; the floor shows when nothing else does. */
  bringBackDefaults(): void {
    const needsFloor = !this.isAnyVisible();
    for (const [type, name] of DEFAULT_PLANES) {
      if (this.planes.some(({ _isDefaultPlane, _type }) => _isDefaultPlane && _type === type)) continue;
      this.planes.push(makePlane(type, name, true, needsFloor && type === 'xz', this.#makeId()));
    }
  }

  /** Those shown last come first. */
  getSorted(): DrawingPlane[] {
    return this.planes.toSorted((one, other) => other._visibleChangeTime - one._visibleChangeTime);
  }

  addThrough(first: Vector3, second: Vector3, third: Vector3): DrawingPlane {
    const plane = makePlane('custom', this.#findName('Custom_', this.#customPlanes++), false, true, this.#makeId());
    plane.setFromPoints(first, second, third);
    this.planes.push(plane);
    return plane;
  }

  /** Saves a plane as it stands; the source goes back to rest and hides. */
  addCopy(position: number): DrawingPlane | undefined {
    const source = this.planes[position];
    if (!source) return undefined;
    const short = SHORT_NAMES[source._nameToSave];
    const name = short
      ? this.#findName(short, source._amountOfCopies)
      : findFreeName(source._nameToSave, this.#isNamed);
    const copy = makePlane(source._type, name, false, true, this.#makeId());
    if (source._type === 'custom') {
      for (const part of BASED) copy[part].copy(source[part]);
    }
    copy.setOffsetAndRotation(source._offset.value, source._rotate.x, source._rotate.y);
    this.planes.push(copy);
    source.resetAndHide();
    return copy;
  }

  find(id: string): DrawingPlane | undefined {
    return this.planes.find(({ _planeId }) => _planeId === id);
  }

  /** Takes over the size, the grid and the units of the workspace; the planes stay where they are. */
  followWorkspace(): void {
    const { mainService } = Services;
    for (const plane of this.planes) {
      plane.updateUnits(mainService.getUnits());
      plane.updateGridDimensions(mainService.getGridSize(), mainService.getGridStep());
    }
  }

  /** The counters start anew when planes are taken from an undone stroke or a preset. */
  #findName(beginning: string, number: number): string {
    const name = `${beginning}${number}`;
    return this.#isNamed(name) ? this.#findName(beginning, number + 1) : name;
  }

  #isNamed = (name: string): boolean => this.planes.some(({ _name }) => _name === name);

  /** Never used on this page, nor by a stored plane that came from another. */
  #makeId(): string {
    const id = `drawing_plane_${planeCount++}`;
    return this.find(id) ? this.#makeId() : id;
  }

  isAnyVisible(): boolean {
    return this.planes.some(({ _isVisible }) => _isVisible);
  }

  store(): StoredPlane[] {
    return this.planes.map((plane) => ({
      planeId: plane._planeId,
      name: plane._name,
      type: plane._type,
      isVisible: plane._isVisible,
      isDefaultPlane: plane._isDefaultPlane,
      visibleChangeTime: plane._visibleChangeTime,
      rotateX: plane._rotate.x,
      rotateY: plane._rotate.y,
      offset: plane._offset.value,
      based: BASED.flatMap((part) => plane[part].toArray()),
    }));
  }

  restore(stored: readonly StoredPlane[]): void {
    const planes = stored.map(({ planeId, name, type, isVisible, isDefaultPlane, based, ...placed }) => {
      const plane = makePlane(type, name, isDefaultPlane, isVisible, planeId);
      plane._visibleChangeTime = placed.visibleChangeTime;
      if (type === 'custom') for (const [at, part] of BASED.entries()) plane[part].fromArray(based, at * 3);
      plane.setOffsetAndRotation(placed.offset, placed.rotateX, placed.rotateY);
      return plane;
    });
    this.planes.splice(0, this.planes.length, ...planes);
  }
}
