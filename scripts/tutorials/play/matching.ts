import { Vector3 } from 'three';
import type { PlainPoint } from '../../../kernel/geometry/contracts';
import { playing } from './playing';
import { stepCompleted } from './progress';

const POINT_TOLERANCE = 0.05;
const VALUE_TOLERANCE = 0.02;

export const isNear = (expected: PlainPoint | undefined, given: PlainPoint): boolean =>
  expected !== undefined && new Vector3().copy(expected).distanceTo(given) < POINT_TOLERANCE;

export const isAbout = (expected: unknown, given: unknown): boolean =>
  Math.abs(Number(expected) - Number(given)) < VALUE_TOLERANCE;

export const isSameId = (expected: unknown, given: number | string): boolean =>
  expected !== undefined && expected !== null && Number(expected) === Number(given);

export const hasId = (ids: readonly unknown[], id: number | string): boolean => ids.some((one) => isSameId(one, id));

/** Whether there is such a step, and it names this object. */
export const namesObject = (data: { objectKey?: string | null } | undefined, uuid: string): boolean =>
  data !== undefined && playing.uuidOf(data.objectKey) === uuid;

/** Answers whether the step was completed. */
export function completeIf(matches: boolean): boolean {
  if (matches) stepCompleted();
  return matches;
}
