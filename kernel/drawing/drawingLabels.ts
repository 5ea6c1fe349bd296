import { Vector3 } from 'three';
import type { DrawingTutorial, MeasuredValue } from './contracts';

export type LabelCaption = MeasuredValue;
export type PointCaption = 'pointPosition' | 'startPoint' | 'endPoint' | 'lengthPoint' | 'widthPoint';
export type LabelFieldName = 'label1' | 'label2' | 'x' | 'y' | 'z';

/** One number field over the view. Lengths go in and out in millimetres. */
export interface LabelField {
  enable(): void;
  disable(keepFocus?: boolean): void;
  isEnabled(): boolean;
  /** A value was typed since the flags were reset. */
  isEdited(): boolean;
  resetFlags(): void;
  setMin(value: number): void;
  setMax(value: number): void;
  setValue(value: number): void;
  getValue(): number;
}

/** The fields as the page offers them. */
export interface LabelFields extends Readonly<Record<LabelFieldName, LabelField>> {
  show(label: 'label1' | 'label2', caption: LabelCaption): void;
  showPoint(caption: PointCaption): void;
  hide(label: 'label1' | 'label2' | 'point'): void;
  /** A tutorial asks for a value there. */
  mark(field: LabelFieldName, isAsked: boolean): void;
  /** Reads what is being typed, also when the last key is still down. */
  takeTyped(): void;
  /** To the first field that takes input. */
  resetFocus(): void;
  /** False when no field takes values now. */
  focusNext(): boolean;
  /** What the last digit of a length is worth, in millimetres. */
  readonly lastDigit: number;
  /** Told of each typed value, and without one when it was deleted again; undefined ends it. */
  listener: ((field: LabelFieldName, value: number | undefined) => void) | undefined;
}

/** As tutorials call them. */
export const LABEL_IDS: Readonly<Record<LabelFieldName, string>> = {
  label1: 'drawingLabel1',
  label2: 'drawingLabel2',
  x: 'drawingLabelX',
  y: 'drawingLabelY',
  z: 'drawingLabelZ',
};

/** Places that show the same numbers are half a digit apart in each direction: less than this in all, in digits. */
const SHOWN_ALIKE = 0.9;

type SceneAxis = 'x' | 'y' | 'z';
export type Orientation = 'XZY' | 'XYZ';

const AXES: readonly SceneAxis[] = ['x', 'y', 'z'];

/** The boxes in which the user reads and types the length, the angle and the place of what is being drawn. */
export class DrawingLabels {
  orientation: Orientation = 'XZY';
  gridSize = 0;
  /** False where the pointer alone places points. */
  takesPoints = true;

  constructor(readonly fields: LabelFields) {}

  /** Sets how far typed values may go. */
  setLimits(): void {
    const half = this.gridSize / 2;
    for (const axis of AXES) {
      const field = this.#fieldOf(axis);
      field.setMin(axis === 'y' ? 0 : -half);
      field.setMax(axis === 'y' ? this.gridSize : half);
    }
  }

  show(label: 'label1' | 'label2', caption: LabelCaption, limitsOfAngle: readonly [number, number]): void {
    const [min, max] = caption === 'angle' ? limitsOfAngle : [0, this.gridSize];
    this.fields[label].setMin(min);
    this.fields[label].setMax(max);
    this.fields.show(label, caption);
  }

  hideAll(): void {
    for (const label of ['label1', 'label2', 'point'] as const) this.fields.hide(label);
  }

  enable(label: 'label1' | 'label2', isOn = true): void {
    const field = this.fields[label];
    if (field.isEnabled() === isOn) return;
    if (isOn) field.enable();
    else field.disable();
  }

  enablePoint(isOn = true): void {
    const isOpen = isOn && this.takesPoints;
    for (const axis of AXES) {
      const field = this.fields[axis];
      if (field.isEnabled() === isOpen) continue;
      if (isOpen) field.enable();
      else field.disable();
    }
  }

  /** Where the pointer alone places points there is no box, unless a lesson asks for a value in it. */
  showPointBox(caption: PointCaption, isOpen: boolean, tutorial: DrawingTutorial): void {
    const isAsked = tutorial.isPlaying && AXES.some((axis) => tutorial.canTypeInto(LABEL_IDS[axis]));
    if (!this.takesPoints && !isAsked) {
      this.fields.hide('point');
      return;
    }
    this.fields.showPoint(caption);
    this.enablePoint(isOpen);
  }

  /** In a lesson only the field that its step asks for takes a value. */
  openAwaited(tutorial: DrawingTutorial): void {
    for (const [field, id] of Object.entries(LABEL_IDS) as [LabelFieldName, string][]) {
      const isAsked = tutorial.isPlaying && tutorial.canTypeInto(id);
      if (isAsked) this.fields[field].enable();
      this.fields.mark(field, isAsked);
    }
  }

  /** Shows a value where none is typed. */
  showValue(label: 'label1' | 'label2', value: number): void {
    if (!this.fields[label].isEdited()) this.fields[label].setValue(value);
  }

  showPoint(point: Vector3): void {
    for (const axis of AXES) {
      const field = this.#fieldOf(axis);
      if (field.isEnabled() && !field.isEdited()) field.setValue(point[axis]);
    }
  }

  /** How far a typed point is drawn to a corner: to one that would show the same numbers. */
  get typedReach(): number {
    return SHOWN_ALIKE * this.fields.lastDigit;
  }

  get isPointTyped(): boolean {
    return AXES.some((axis) => this.fields[axis].isEdited());
  }

  /** Typed coordinates hold, the others follow the pointer; without a pointer they are as shown. */
  getStartPoint(pointer?: Vector3): Vector3 {
    const read = (axis: SceneAxis) => {
      const field = this.#fieldOf(axis);
      return pointer && !field.isEdited() ? pointer[axis] : field.getValue();
    };
    return new Vector3(read('x'), read('y'), read('z'));
  }

  /** The typed coordinates by the letters that the user sees. */
  listTypedCoordinates(): { letter: 'X' | 'Y' | 'Z'; value: number }[] {
    return (['X', 'Y', 'Z'] as const).flatMap((letter) => {
      const field = this.fields[letter.toLowerCase() as SceneAxis];
      return field.isEdited() ? [{ letter, value: field.getValue() }] : [];
    });
  }

  resetTyped(): void {
    for (const name of ['label1', 'label2', ...AXES] as const) this.fields[name].resetFlags();
  }

  /** With the Z axis up, the letters Y and Z stand for the other axis of the scene. */
  #fieldOf(axis: SceneAxis): LabelField {
    if (this.orientation === 'XZY' || axis === 'x') return this.fields[axis];
    return this.fields[axis === 'y' ? 'z' : 'y'];
  }
}
