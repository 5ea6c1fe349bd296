import { isRecord } from '../../../kernel/base/isRecord';
import type { Macro } from '../../tools/parameters/macrosManagerFactory';
import { convertValues, type Workspace } from '../../tools/parameters/macroWorkspace';
import type { OptionItem } from '../../ui/controls/selects';

export const OPERATIONS = ['move', 'scale', 'rotate', 'skew', 'bend', 'taper', 'twist', 'extrusion', 'inset'] as const;
export const MOST_REPEATS = 100;
export const MACRO_TOOL = 'extrusion';

export type Operation = (typeof OPERATIONS)[number];

/** The axes are in the user's unit and order, the amount in millimetres. */
export type PackedStep = { operation: Operation; x: number; y: number; z: number; amount: number };
export type PackedMacro = { name: string; steps: PackedStep[]; amount: number; repeat: number };

/** A step as the panel binds it; an emptied box holds an empty text. */
export interface ExtrusionMacroStep extends PackedStep {
  availableOperations?: OptionItem[];
  hasAmount?: boolean;
  isLastStep?: boolean;
  min?: number;
  max?: number;
}

export const NEW_STEP: PackedStep = { operation: 'move', x: 0, y: 0, z: 0, amount: 0 };

const INVALID = 'Invalid macro format';

export const hasAmount = (operation: Operation): boolean => operation === 'extrusion' || operation === 'inset';

/** Whether the axes' values are typed in the user's unit; the others are degrees. */
export const hasLengths = (operation: Operation): boolean => !['rotate', 'twist', 'bend'].includes(operation);

export const hasAnyEffect = ({ operation, x, y, z, amount }: PackedStep): boolean =>
  hasAmount(operation) ? amount !== 0 : x !== 0 || y !== 0 || z !== 0;

export class ExtrusionMacro implements Macro {
  name: string;
  steps: ExtrusionMacroStep[];
  repeat: number;

  constructor({ name = `Macro ${String(Date.now()).slice(6)}`, steps = [], repeat = 1 }: Partial<PackedMacro> = {}) {
    this.name = name;
    this.steps = steps.map((step) => ({ ...step }));
    this.repeat = repeat;
  }

  /** For another unit or upward axis: what was typed stays as long, and points the same way. */
  convert(from: Workspace, to: Workspace): void {
    for (const step of this.steps) Object.assign(step, convertValues(step, hasLengths(step.operation), from, to));
  }

  packScenario(amount: number): PackedMacro {
    const steps = this.steps.map((step) => {
      const [x, y, z, amount] = [step.x, step.y, step.z, step.amount].map((value) => Number(value) || 0);
      return { operation: step.operation, x, y, z, amount };
    });
    return { name: this.name, steps, amount, repeat: fitRepeat(Number(this.repeat)) };
  }
}

export const fitRepeat = (repeat: number): number => Math.min(Math.max(Math.floor(repeat) || 1, 1), MOST_REPEATS);

function readNumber(value: unknown): number {
  const number = value ?? 0;
  if (typeof number !== 'number' || !Number.isFinite(number)) throw new Error(INVALID);
  return number;
}

function readStep(stored: unknown): PackedStep {
  const operation = isRecord(stored) && OPERATIONS.find((known) => known === stored.operation);
  if (!operation) throw new Error(INVALID);
  const [x, y, z, amount] = [stored.x, stored.y, stored.z, stored.amount].map(readNumber);
  return { operation, x, y, z, amount };
}

/** Checks a macro that comes from a file or from the user's storage. */
export function unpackScenario(stored: unknown): PackedMacro {
  if (!isRecord(stored) || typeof stored.name !== 'string' || !Array.isArray(stored.steps)) throw new Error(INVALID);
  const [amount, repeat] = [stored.amount, stored.repeat].map(readNumber);
  return { name: stored.name, steps: stored.steps.map(readStep), amount: amount || 1, repeat: fitRepeat(repeat) };
}
