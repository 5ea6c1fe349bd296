import { INCHES_PER_MILLIMETRE, lengthDecimals, MILLIMETRES_PER_INCH, roundLength } from '../../kernel/base/units';
import type { Units } from '../core/events';

/** Lengths are kept in millimetres; only fields show inches. */
export const toShownLength = (millimetres: number, units: Units): number =>
  units === 'in' ? Number((millimetres * INCHES_PER_MILLIMETRE).toFixed(lengthDecimals(units))) : millimetres;

/** In millimetres; what a field showed before keeps the digits that it didn't show. */
export const readLength = (typed: number, before: number, units: Units): number =>
  typed === toShownLength(before, units) ? before : roundLength(units === 'in' ? typed * MILLIMETRES_PER_INCH : typed);

export const sizeLimits = (units: Units) => (units === 'in' ? { min: 4, max: 40_000 } : { min: 100, max: 1_000_000 });

const SMALLEST_STEP = 0.1;

export const stepLimits = (units: Units) => ({ min: SMALLEST_STEP, max: units === 'in' ? 250 : 100_000 });

/** At least two steps fit into the workspace. */
export function fitSizeToStep(size: number, step: number, largest: number): { size: number; step: number } {
  const usableStep = Math.max(SMALLEST_STEP, step);
  return { size: Math.min(largest, Math.max(size, usableStep * 2)), step: usableStep };
}
