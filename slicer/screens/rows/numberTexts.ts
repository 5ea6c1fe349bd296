import { toPlainNumber } from '../../../shared/typedNumbers';

const PRECISIONS = new Map([
  ...['', '%', '°C', '°', 's', 'mm/s', 'mm/s²'].map((unit) => [unit, 0] as const),
  ['°C/s', 1],
  ['mm', 2],
  ['mm²', 4],
  ['mm³', 4],
]);

/** The decimals that are shown for a unit. */
export function getPrecision(unit = ''): number {
  const precision = PRECISIONS.get(unit);
  if (precision === undefined) throw new Error(`Unknown unit ${unit}`);
  return precision;
}

/** Halves go away from zero; no zeros trail. */
const toRoundedText = (value: number, precision: number) => String(Number(value.toFixed(precision)));

/** How an editor reads and writes its numbers. */
export interface NumberKind {
  /** Nothing for a text that is not accepted. */
  parseNumber(text: string): number | undefined;
  /** `isGiven`: a profile supplies the number, and not the definitions. */
  toText(value: number, precision: number, isGiven?: boolean): string;
  leastStepPower: number;
}

export const FLOAT: NumberKind = {
  parseNumber(typed) {
    const text = toPlainNumber(typed);
    return /^-?\d+(\.+\d+)*$/.test(text) ? Number.parseFloat(text) : undefined;
  },
  toText: (value, precision, isGiven) => (isGiven ? String(value) : toRoundedText(value, precision)),
  leastStepPower: Number.NEGATIVE_INFINITY,
};

export const INT: NumberKind = {
  parseNumber: (text) => (/^\d+$/.test(text) ? Number(text) : undefined),
  toText: (value) => toRoundedText(value, 0),
  leastStepPower: 0,
};

const SLIDER_STEPS = 50;

/** `shown` are the bounds as the editor writes them; the slider's ends and step are round numbers within those. */
export function getSliderParameters(kind: NumberKind, [min, max]: number[], [lowest, highest]: number[]) {
  if (lowest >= highest) return { min: String(lowest), max: String(highest), step: '0' };
  const power = Math.max(kind.leastStepPower, Math.round(Math.log10((max - min) / SLIDER_STEPS)));
  const inSteps = (value: number) => Number((value * 10 ** -power).toPrecision(12));
  const write = (steps: number) => (steps * 10 ** power).toFixed(Math.max(-power, 0));
  return { min: write(Math.ceil(inSteps(lowest))), max: write(Math.floor(inSteps(highest))), step: write(1) };
}
