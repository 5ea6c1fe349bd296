import { Vector3 } from 'three';
import { isRecord } from '../../../kernel/base/isRecord';
import { unitOf } from '../../../kernel/base/units';
import { DrawingPlane, type DrawingPlaneType } from '../../../kernel/drawing/drawingPlane';
import { Services } from '../../core/services';

const VECTORS = { position: '_basedPosition', dx: '_basedDX', dy: '_basedDY', normal: '_basedNormal' } as const;
const AXES = ['x', 'y', 'z'] as const;
const TYPES: readonly unknown[] = ['xy', 'xz', 'yz', 'custom'] satisfies DrawingPlaneType[];

/** Twelve numbers: `positionX` and so on. */
type PlacedAt = Record<`${keyof typeof VECTORS}${'X' | 'Y' | 'Z'}`, number>;

/** A plane in plain values, as strokes and presets keep it. */
export type PlaneRecord = PlacedAt & {
  planeId: string;
  planeName: string;
  nameToSave: string;
  isVisible: boolean;
  isDefaultPlane: boolean;
  type: DrawingPlaneType;
  rotateX: number;
  rotateY: number;
  /** In millimetres, whatever the workspace shows. */
  offset: number;
};

const keyOf = (vector: string, axis: string) => `${vector}${axis.toUpperCase()}` as keyof PlacedAt;
const VECTOR_NAMES = Object.keys(VECTORS) as (keyof typeof VECTORS)[];
const PLACES = VECTOR_NAMES.flatMap((vector) => AXES.map((axis) => ({ vector, axis, key: keyOf(vector, axis) })));

export function toRecord(plane: DrawingPlane): PlaneRecord {
  const placed = Object.fromEntries(PLACES.map(({ vector, axis, key }) => [key, plane[VECTORS[vector]][axis]]));
  return {
    ...(placed as PlacedAt),
    planeId: plane._planeId,
    planeName: plane._name,
    nameToSave: plane._nameToSave,
    isVisible: plane._isVisible,
    isDefaultPlane: plane._isDefaultPlane,
    type: plane._type,
    rotateX: plane._rotate.x,
    rotateY: plane._rotate.y,
    offset: unitOf(plane._units).toMillimetres(plane._offset.value),
  };
}

export function makePlane(record: PlaneRecord): DrawingPlane {
  const { mainService } = Services;
  const { type, planeId, planeName, isDefaultPlane, isVisible } = record;
  const size = mainService.getGridSize();
  const workspace = [size, mainService.getGridStep(), mainService.getUnits()] as const;
  const plane = new DrawingPlane(type, planeId, planeName, isDefaultPlane, isVisible, ...workspace);
  plane._nameToSave = record.nameToSave;
  if (type === 'custom') {
    for (const { vector, axis, key } of PLACES) plane[VECTORS[vector]][axis] = record[key];
    plane._planeMesh.position.copy(plane._basedPosition);
  }
  plane._rotate.x = record.rotateX;
  plane._rotate.y = record.rotateY;
  // A plane that was never turned looks the way that its type does.
  if (type === 'custom' || record.rotateX !== 0 || record.rotateY !== 0) plane.updatePlaneRotation();
  plane.setOffset(record.offset);
  return plane;
}

/** A stored plane may come from another version, or be damaged. */
function readRecord(stored: unknown): PlaneRecord {
  const record = isRecord(stored) ? stored : {};
  const numbers = ['rotateX', 'rotateY', 'offset', ...PLACES.map(({ key }) => key)];
  const broken = numbers.find((name) => !Number.isFinite(record[name]));
  const type = record['type'];
  if (!TYPES.includes(type) || broken)
    throw new Error(broken ? `The plane's "${broken}" is no number.` : `There are no planes of the type "${type}".`);
  const named = new Vector3(Number(record['normalX']), Number(record['normalY']), Number(record['normalZ']));
  if (type === 'custom' && named.lengthSq() === 0) throw new Error('The plane looks nowhere.');
  return {
    ...(record as PlaneRecord),
    planeId: String(record['planeId']),
    planeName: String(record['planeName']),
    nameToSave: String(record['nameToSave'] ?? record['planeName']),
    isVisible: record['isVisible'] === true,
    isDefaultPlane: record['isDefaultPlane'] === true,
  };
}

/** Planes that the user keeps under a name. */
export class CuttingPlanesMacro {
  name = `Planes ${String(Date.now()).slice(6)}`;
  planesData: PlaneRecord[] = [];

  serialize = () => ({ name: this.name, planes: structuredClone(this.planesData) });

  /** Throws when one of the planes can't be used, and takes none of them then. */
  deserialize({ name, planes }: Record<string, unknown>): this {
    if (!Array.isArray(planes)) throw new Error('The preset holds no planes.');
    this.planesData = planes.map(readRecord);
    this.name = String(name);
    return this;
  }

  setFromPlanes(planes: readonly DrawingPlane[]): this {
    this.planesData = planes.map(toRecord);
    return this;
  }
}
