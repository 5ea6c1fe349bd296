import { Vector3 } from 'three';
import { Services } from '../core/services';

/** Places on a box by one coordinate per axis: -1 its minimum, 0 its middle, 1 its maximum. */
export const POSITIONS: Readonly<Record<string, readonly [x: number, z: number]>> = {
  center: [0, 0],
  left: [-1, 0],
  right: [1, 0],
  front: [0, 1],
  back: [0, -1],
  frontLeft: [-1, 1],
  frontRight: [1, 1],
  backLeft: [-1, -1],
  backRight: [1, -1],
};

export const LAYERS: Readonly<Record<string, number>> = { middle: 0, top: 1, bottom: -1 };

export interface BoxPointRecord {
  layer: string;
  position: string;
  x?: number;
  y?: number;
  z?: number;
}

/** Marks a coordinate that the gizmo keeps from where it was placed by hand. */
const KEPT_BY_HAND = -2;

/** One of the 27 places on a box. */
export class BoxPoint {
  readonly id: string | undefined;
  readonly layer: string;
  readonly position: string;
  x: number;
  y: number;
  z: number;
  protected readonly texts: string = '';

  constructor(record?: BoxPointRecord) {
    this.layer = record?.layer ?? 'unknown';
    this.position = record?.position ?? 'unknown';
    this.id = record && `${record.layer}-${record.position}`;
    this.x = record?.x ?? 0;
    this.y = record?.y ?? 0;
    this.z = record?.z ?? 0;
  }

  getName(): string {
    return Services.localizationService.tryResolveString(`${this.texts}/${this.id}`) || (this.id ?? '');
  }

  toVector3(): Vector3 {
    return new Vector3(this.x, this.y, this.z);
  }

  is(other: string | Vector3 | BoxPoint | null | undefined): boolean {
    if (!other) return false;
    if (typeof other === 'string') return other === this.id;
    return other.x === this.x && other.y === this.y && other.z === this.z;
  }

  setFromLayer(strict = false): this {
    this.y = LAYERS[this.layer] ?? (strict ? KEPT_BY_HAND : Number.NaN);
    return this;
  }

  setFromPosition(strict = false): this {
    const otherwise = strict ? KEPT_BY_HAND : Number.NaN;
    [this.x, this.z] = POSITIONS[this.position] ?? [otherwise, otherwise];
    return this;
  }
}

export const listBoxRecords = (): BoxPointRecord[] =>
  Object.keys(LAYERS).flatMap((layer) => Object.keys(POSITIONS).map((position) => ({ layer, position })));
