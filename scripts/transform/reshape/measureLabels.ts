/*
 * Connects the measurement labels with the shape in use. Opening sets up as many fields as the
 * mode has measures and subscribes to typing and keys; typed values wait in a pending list until
 * Enter hands them to the callback. Closing hides the fields and removes the subscriptions.
 */
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import type { MeasurementLabelControls } from '../../scene/measurementLabelsService';
import { isKeyOfControl } from '../../ui/keys/fieldKeys';
import type { Measures, ShapeMode } from './pathTransforms';

interface Label {
  caption(): string;
  mayBeNegative: boolean;
}

const LENGTH = () => text('reshape/labels/length');
/**
 * The order in each list is that of the measures a shape returns and takes: for a rectangle the
 * length, then the width.
 */
const LABELS: Readonly<Record<ShapeMode, readonly Label[]>> = {
  line: [{ caption: LENGTH, mayBeNegative: false }],
  spline: [],
  arc: [{ caption: () => text('reshape/labels/bulge'), mayBeNegative: true }],
  rectangle: [
    { caption: LENGTH, mayBeNegative: true },
    { caption: () => text('reshape/labels/width'), mayBeNegative: true },
  ],
  circle: [{ caption: () => text('reshape/labels/radius'), mayBeNegative: false }],
};

function listControls(): MeasurementLabelControls[] {
  const labels = Services.measurementLabelsService;
  return [labels.getLabel1Controls(), labels.getLabel2Controls()].filter((controls) => controls !== undefined);
}

/** The two fields over the view while a shape is in use: they show its measures, and Enter applies typed ones. */
export class MeasureLabels {
  #pending: (number | undefined)[] = [];
  #isShown = false;

  constructor(private readonly applyTypedMeasures: (values: Measures) => void) {}

  open(mode: ShapeMode, measures: readonly number[]): void {
    // Closing first keeps a change of mode from subscribing the handlers twice.
    this.close();
    const limit = Services.mainService.getGridSize() / 2;
    const used = listControls().slice(0, LABELS[mode].length);
    for (const [at, controls] of used.entries()) {
      controls.show('length', LABELS[mode][at].caption());
      // With a grid size of 200 a bulge may run from -100 to 100, a radius from 1 to 100.
      controls.setMin(LABELS[mode][at].mayBeNegative ? -limit : 1);
      controls.setMax(limit);
      controls.enable();
      controls.setValue(measures[at] ?? 0);
    }
    used[0]?.focus();
    this.#isShown = true;
    Services.measurementLabelsService.subscribeForLabel1ValueChange(this.#typedFirst);
    Services.measurementLabelsService.subscribeForLabel2ValueChange(this.#typedSecond);
    Services.hotKeysService.subscribeForCustomButtonDown(this.#keyDown);
  }

  show(measures: readonly number[] | undefined): void {
    // Undefined measures leave the fields as they are, and values beyond the existing fields are
    // skipped.
    for (const [at, value] of measures?.entries() ?? []) listControls()[at]?.setValue(value);
  }

  close(): void {
    if (!this.#isShown) return;
    this.#isShown = false;
    this.#pending = [];
    for (const controls of listControls()) controls.hide();
    Services.measurementLabelsService.unsubscribeFromLabel1ValueChange(this.#typedFirst);
    Services.measurementLabelsService.unsubscribeFromLabel2ValueChange(this.#typedSecond);
    Services.hotKeysService.unsubscribeFromCustomButtonDown(this.#keyDown);
  }

  /**
   * The handlers are fields, not methods, so that unsubscribing passes the same function that was
   * subscribed.
   */
  readonly #typedFirst = (value: number | undefined): void => {
    this.#pending[0] = value;
  };

  readonly #typedSecond = (value: number | undefined): void => {
    this.#pending[1] = value;
  };

  readonly #keyDown = (event: KeyboardEvent, key: string): void => {
    if (isKeyOfControl(event)) return;
    event.stopPropagation();
    event.preventDefault();
    // Taking the values out empties the list on other keys too, so only what was reported since
    // the last handled key counts.
    const typed = this.#pending.splice(0);
    if (key !== 'return') return;
    for (const [at, controls] of listControls().entries()) {
      // A value typed only into the second field arrives as the second entry with the first
      // undefined, and that measure then comes from the control points.
      if (typed[at] === undefined) continue;
      // The field takes its value back and selects it, ready for the next one.
      controls.resetFlags();
      this.applyTypedMeasures(typed);
      controls.focus();
    }
  };
}
