import { unitOf } from '../../../kernel/base/units';
import type { CopyOperation } from '../../../kernel/scene/copySteps';
import type { CopyOffsetSettings, CopyOffsetStep as CopyStep } from '../../scene/objects/objectCopying';
import type { Macro } from '../../tools/parameters/macrosManagerFactory';
import { convertValues, type Workspace } from '../../tools/parameters/macroWorkspace';
import type { OptionItem } from '../../ui/controls/selects';

export const OPERATIONS = ['move', 'scale', 'rotate', 'pivot', 'skew', 'bend', 'taper', 'twist', 'mirror'] as const;
export const AXES = ['x', 'y', 'z'] as const;
export const MOST_COPIES = 100;

/** The others count in degrees, in percent, or just yes and no. */
const OF_LENGTHS: readonly CopyOperation[] = ['move', 'scale', 'pivot', 'bend'];
const ANGLE_LIMIT = 360;
const MIRROR_LIMIT = 350;

/** A step as it is stored: the values of the panel, in the user's unit and axes. */
export type StoredStep = { operationId: CopyOperation } & Record<(typeof AXES)[number], number | boolean>;

export type StoredMacro = { name: string; steps: StoredStep[]; amountOfCopies: number };

/** What the copying gets; the record of an edit also holds the removed steps. */
export interface CopyForm extends CopyOffsetSettings {
  steps: (CopyStep & { removed: boolean })[];
  amountOfCopies: number;
}

interface AxisField {
  /** A check box writes true and false, an emptied field an empty text. */
  value: number | boolean | '';
  min: number;
  max: number;
}

export const NO_OFFSET: StoredStep = { operationId: 'move', x: 0, y: 0, z: 0 };

export const hasLengths = (operation: CopyOperation): boolean => OF_LENGTHS.includes(operation);

export class CopyOffsetStep {
  operationId: CopyOperation = 'move';
  readonly axis: Record<(typeof AXES)[number], AxisField> = {
    x: { value: 0, min: 0, max: 0 },
    y: { value: 0, min: 0, max: 0 },
    z: { value: 0, min: 0, max: 0 },
  };
  offsetOptions: OptionItem[] = [];
  index = 0;
  unit = '';
  isMirror = false;
  isLastStep = false;
  removed = false;
  /** The lesson that is recorded has told of it. */
  isTaught = false;
  highlightOperation = false;
  highlightX = false;
  highlightY = false;
  highlightZ = false;
  highlightRemove = false;
  highlightStep = false;

  constructor(stored: StoredStep) {
    this.write(stored);
  }

  /** Removed steps, and those without a value, change no copy. */
  get isUsed(): boolean {
    const { operationId, x, y, z } = this.read();
    return !this.removed && (operationId === 'pivot' || x !== 0 || y !== 0 || z !== 0);
  }

  read(): { operationId: CopyOperation; x: number; y: number; z: number } {
    const { x, y, z } = this.axis;
    return { operationId: this.operationId, x: Number(x.value), y: Number(y.value), z: Number(z.value) };
  }

  write(stored: StoredStep): void {
    this.operationId = stored.operationId;
    for (const name of AXES) this.axis[name].value = stored[name];
    this.tidy();
  }

  /** A mirror knows only 1 and 0, and only a mirror knows true and false. */
  tidy(): void {
    this.isMirror = this.operationId === 'mirror';
    for (const field of Object.values(this.axis)) {
      if (this.isMirror) field.value = field.value ? 1 : 0;
      else if (typeof field.value === 'boolean') field.value = 0;
    }
  }

  /** A pivot is not below the floor. */
  setLimits(gridSize: number, upwardAxis: 'y' | 'z'): void {
    const { operationId } = this;
    const max = operationId === 'rotate' ? ANGLE_LIMIT : operationId === 'mirror' ? MIRROR_LIMIT : gridSize;
    for (const name of AXES)
      Object.assign(this.axis[name], { max, min: operationId === 'pivot' && name === upwardAxis ? 0 : -max });
  }
}

export class CopyOffsetMacro implements Macro {
  name: string;
  steps: CopyOffsetStep[];
  amountOfCopies: number;
  hasSteps = true;

  constructor(
    { name, steps = [NO_OFFSET], amountOfCopies = 1 }: Partial<StoredMacro> = {},
    readonly macroNumber = 1,
  ) {
    this.name = name ?? `Macro ${String(Date.now()).slice(6)}`;
    this.steps = steps.map((step) => new CopyOffsetStep(step));
    this.amountOfCopies = amountOfCopies;
    this.tidy();
  }

  tidy(): void {
    const last = this.steps.findLast(({ removed }) => !removed);
    this.hasSteps = last !== undefined;
    for (const [index, step] of this.steps.entries()) {
      Object.assign(step, { index, isLastStep: step === last }).tidy();
    }
  }

  dropRemovedSteps(): void {
    this.steps = this.steps.filter(({ removed }) => !removed);
    this.tidy();
  }

  /** For another unit or upward axis: what was typed stays as long, and points the same way. */
  convert(from: Workspace, to: Workspace): void {
    for (const step of this.steps) {
      const { operationId, ...values } = step.read();
      step.write({ operationId, ...convertValues(values, hasLengths(operationId), from, to) });
    }
  }

  toStored(): StoredMacro {
    const steps = this.steps.filter(({ removed }) => !removed).map((step) => step.read());
    return { name: this.name, steps, amountOfCopies: Number(this.amountOfCopies) || 1 };
  }

  /** In millimetres and the scene's axes. */
  toCopyForm(workspace: Workspace): CopyForm {
    return this.#toForm(({ isUsed }) => isUsed, workspace);
  }

  /** For a lesson that knows the macro: also the steps that it has told of, whatever became of them. */
  toEditForm(workspace: Workspace): CopyForm {
    return this.#toForm(({ isUsed, isTaught }) => isUsed || isTaught, workspace);
  }

  #toForm(isWanted: (step: CopyOffsetStep) => boolean, { units, swapsAxes }: Workspace): CopyForm {
    const steps = this.steps.filter(isWanted).map((step) => {
      const { operationId: operation, x, y, z } = step.read();
      const factor = hasLengths(operation) ? unitOf(units).millimetres : 1;
      const [up, back] = swapsAxes ? [z, y] : [y, z];
      return { operation, x: x * factor, y: up * factor, z: back * factor, removed: step.removed };
    });
    return { steps, amountOfCopies: this.amountOfCopies };
  }
}
