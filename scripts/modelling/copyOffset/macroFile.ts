/*
 * Turns unknown data into a stored macro, or throws if any part has the wrong form. The result is
 * built anew from the known members, so anything else in the data is left behind.
 */
import { AXES, MOST_COPIES, NO_OFFSET, OPERATIONS, type StoredMacro, type StoredStep } from './macro';

export const MACRO_TOOL = 'copy-offset';
const INVALID = 'Invalid macro format';

/**
 * Wrapping in Object makes null and undefined read as having no members, so bad input ends in a
 * refusal here and not in a type error.
 */
const memberOf = (record: unknown, name: string): unknown => Reflect.get(Object(record), name);

function readStep(stored: unknown): StoredStep {
  const named = memberOf(stored, 'operationId');
  if (named === 'extrusion') throw new Error(`operation ot supported by copy offset feature:${named}`);
  const operationId = OPERATIONS.find((operation) => operation === named);
  if (!operationId) throw new Error(INVALID);
  // A copy, because the loop below writes to it and NO_OFFSET is shared.
  const step = { ...NO_OFFSET, operationId };
  for (const axis of AXES) {
    // A missing or null axis counts as 0, but a text such as '20' is refused and not converted.
    const value = memberOf(stored, axis) ?? 0;
    if (typeof value !== 'boolean' && !(typeof value === 'number' && Number.isFinite(value))) throw new Error(INVALID);
    step[axis] = value;
  }
  return step;
}

/** Checks a macro that comes from a file or from the user's storage. */
export function readStoredMacro(stored: unknown): StoredMacro {
  const [name, steps] = [memberOf(stored, 'name'), memberOf(stored, 'steps')];
  const amountOfCopies = memberOf(stored, 'amountOfCopies') ?? 1;
  if (typeof name !== 'string' || !Array.isArray(steps) || typeof amountOfCopies !== 'number') throw new Error(INVALID);
  if (!Number.isInteger(amountOfCopies) || amountOfCopies < 1 || amountOfCopies > MOST_COPIES) throw new Error(INVALID);
  return { name, steps: steps.map(readStep), amountOfCopies };
}
