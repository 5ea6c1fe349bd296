import { Box3, MathUtils, type Quaternion, Vector3 } from 'three';
import type { SettingValue } from '../settings/expression';
import { Observable } from '../state/observables';
import type { Placement } from './objectsMetadata';
import type { SlicerObject } from './slicerObject';

/** Every quantity of the placement panel; the first nine can be written, and each has its two limits further down. */
export enum Prop {
  Position_X,
  Position_Y,
  Scale_Factor,
  Size_X,
  Size_Y,
  Size_Z,
  Rotation_X,
  Rotation_Y,
  Rotation_Z,
  Position_X_Min,
  Position_X_Max,
  Position_Y_Min,
  Position_Y_Max,
  Scale_Factor_Min,
  Scale_Factor_Max,
  Size_X_Min,
  Size_X_Max,
  Size_Y_Min,
  Size_Y_Max,
  Size_Z_Min,
  Size_Z_Max,
  Rotation_X_Min,
  Rotation_X_Max,
  Rotation_Y_Min,
  Rotation_Y_Max,
  Rotation_Z_Min,
  Rotation_Z_Max,
}

export const minOf = (field: Prop): Prop => Prop.Position_X_Min + field * 2;
export const maxOf = (field: Prop): Prop => minOf(field) + 1;

const AXES = ['x', 'y', 'z'] as const;
const MOST_CHEAP_VERTICES = 100_000;
/** A quarter turn leaves rounding where a flat object has no extent. */
const FLAT = 1e-6;

const isRotation = (field: Prop) => field >= Prop.Rotation_X && field <= Prop.Rotation_Z;
const isSize = (field: Prop) => field >= Prop.Size_X && field <= Prop.Size_Z;

export const machineSizeOf = (values: Readonly<Record<string, SettingValue>>) =>
  new Vector3(Number(values['machine_width']), Number(values['machine_depth']), Number(values['machine_height']));

/** At which the object just fits the printer. */
export const fittingScaleOf = (machine: Vector3, extents: Vector3): number =>
  Math.min(...AXES.map((axis) => machine[axis] / extents[axis]));

/** The engine counts from the plate's centre or from its corner, and the page always from the centre. */
export const engineOriginOf = (values: Readonly<Record<string, SettingValue>>) =>
  machineSizeOf(values)
    .setZ(0)
    .multiplyScalar(values['machine_center_is_zero'] ? 0 : -0.5);

/** Keeps one object on the plate and inside the printer. */
export class Positions {
  readonly onChange = new Observable();
  /** The box of the turned object, and the same scaled; neither is moved. */
  readonly rbb = new Box3();
  readonly sbb = new Box3();
  scale_factor_min = 0;
  scale_factor_max = 0;
  position_x_min = 0;
  position_x_max = 0;
  position_y_min = 0;
  position_y_max = 0;
  readonly #machine: Vector3;
  readonly #extents = new Vector3();

  constructor(
    readonly object: SlicerObject,
    printerValues: Readonly<Record<string, SettingValue>>,
  ) {
    this.#machine = machineSizeOf(printerValues);
    this.computeRBB();
  }

  get #node() {
    return this.object.object;
  }

  getId(): string {
    return this.object.id;
  }

  getValue(field: Prop): number {
    const { position, scale, rotation } = this.#node;
    const sized = (factor: number) => [100 * factor, ...this.#extents.toArray().map((extent) => extent * factor)];
    if (field < Prop.Position_X_Min) {
      return [position.x, position.y, ...sized(scale.x), ...AXES.map((axis) => MathUtils.radToDeg(rotation[axis]))][
        field
      ];
    }
    const limit = field - Prop.Position_X_Min;
    const limits =
      limit % 2 === 0
        ? [this.position_x_min, this.position_y_min, ...sized(this.scale_factor_min), -180, -180, -180]
        : [this.position_x_max, this.position_y_max, ...sized(this.scale_factor_max), 180, 180, 180];
    return limits[Math.floor(limit / 2)];
  }

  setValue(field: Prop, value: number): void {
    const { position, scale, rotation } = this.#node;
    if (field <= Prop.Position_Y) {
      position.setComponent(field, value);
      this.object.is_arranged = false;
    } else if (field === Prop.Scale_Factor) scale.setScalar(value / 100);
    else if (isSize(field)) scale.setScalar(value / this.#extents.getComponent(field - Prop.Size_X));
    else if (isRotation(field)) rotation[AXES[field - Prop.Rotation_X]] = MathUtils.degToRad(value);
  }

  /** No scale gives a flat side a size, and a centred object has no place to choose. */
  isFixed(field: Prop): boolean {
    if (isSize(field)) return this.#extents.getComponent(field - Prop.Size_X) < FLAT;
    return field <= Prop.Position_Y && this.object.keep_centered;
  }

  isExpensive(field: Prop): boolean {
    const vertices = this.object.meshes.reduce((sum, { geometry }) => sum + geometry.attributes['position'].count, 0);
    return isRotation(field) && vertices > MOST_CHEAP_VERTICES;
  }

  /** A value that is still being entered. */
  onValueInput(field: Prop, value: number): void {
    this.setValue(field, value);
    if (isRotation(field) && !this.isExpensive(field)) this.computeRBB();
    else if (field > Prop.Position_Y) {
      this.computeScaleMinMax();
      this.adjustScale();
    }
    this.#report();
  }

  /** The value that was entered last is committed. */
  onValueChange(field: Prop): void {
    if (!this.isExpensive(field)) return;
    this.computeRBB();
    this.#report();
  }

  setRotationFromQuaternion(rotation: Quaternion): void {
    this.#node.rotation.setFromQuaternion(rotation);
    this.computeRBB();
    this.#report();
  }

  restore(placement: Placement): void {
    this.object.placement = placement;
    // Else it would be set where it stands now.
    this.sbb.makeEmpty();
    this.computeRBB();
    this.#report();
  }

  restoreDefaults(): void {
    if (!this.object.is_arranged || this.object.keep_centered) {
      this.#node.position.set(0, 0, 0);
      this.sbb.makeEmpty();
    }
    this.#node.scale.setScalar(1);
    this.#node.rotation.set(0, 0, 0);
    this.computeRBB();
    this.#report();
  }

  getCenterObject(): boolean {
    return this.object.keep_centered;
  }

  setCenterObject(keepCentered: boolean): void {
    this.object.keep_centered = keepCentered;
    this.object.is_arranged = false;
    this.adjustPosition();
    this.#report();
  }

  /** The first of the chain of steps, each of which calls the next. */
  computeRBB(): void {
    this.object.measure(this.rbb);
    this.rbb.getSize(this.#extents);
    this.adjustScale();
    this.computeScaleMinMax();
  }

  computeScaleMinMax(): void {
    this.scale_factor_min = 1 / Math.max(...this.#extents);
    this.scale_factor_max = fittingScaleOf(this.#machine, this.#extents);
  }

  adjustScale(): void {
    this.#node.scale.setScalar(Math.min(this.#node.scale.x, fittingScaleOf(this.#machine, this.#extents)));
    this.computeSBB();
  }

  computeSBB(): void {
    const { position, scale } = this.#node;
    const place = this.sbb.isEmpty() ? undefined : this.sbb.getCenter(new Vector3()).add(position);
    this.sbb.copy(this.rbb);
    this.sbb.min.multiplyScalar(scale.x);
    this.sbb.max.multiplyScalar(scale.x);
    // It turns and scales on the spot: about the model's own origin it would be thrown across the plate.
    if (place && !this.object.keep_centered) this.sbb.getCenter(position).negate().add(place);
    this.computePositionMinMax();
  }

  computePositionMinMax(): void {
    const { min, max } = this.sbb;
    this.position_x_min = -this.#machine.x / 2 - min.x;
    this.position_x_max = this.#machine.x / 2 - max.x;
    this.position_y_min = -this.#machine.y / 2 - min.y;
    this.position_y_max = this.#machine.y / 2 - max.y;
    this.adjustPosition();
  }

  adjustPosition(): void {
    const { position } = this.#node;
    if (this.object.keep_centered) this.sbb.getCenter(position).negate();
    else {
      position.x = Math.max(this.position_x_min, Math.min(this.position_x_max, position.x));
      position.y = Math.max(this.position_y_min, Math.min(this.position_y_max, position.y));
    }
    position.z = -this.sbb.min.z;
  }

  #report(): void {
    this.onChange.notify();
    this.object.updated();
  }
}
