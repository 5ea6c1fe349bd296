/*
 * Checks the macro and its file format without a panel or a scene. The tests cover the way from
 * typed values to the form used for copying, the conversion between workspaces, and the reading of
 * files, both good and bad. Expected numbers are written out, so a change of unit factors, axis
 * order or rounding shows up here.
 */
import { expect, test } from 'vitest';
import { readMacroFile, writeMacroFile } from '../../tools/parameters/macroFiles';
import { CopyOffsetMacro, type StoredStep } from './macro';
import { MACRO_TOOL, readStoredMacro } from './macroFile';

/**
 * The default values 1, 2, 0 differ from each other, so swapped axes can be seen in the results.
 */
const step = (operationId: StoredStep['operationId'], x: number | boolean = 1, y = 2, z = 0): StoredStep => ({
  operationId,
  x,
  y,
  z,
});

test('the copy form is in millimetres and the axes of the scene, without idle and removed steps', () => {
  const steps = [
    step('move'),
    step('rotate'),
    step('skew'),
    step('mirror', true),
    step('scale', 0, 0),
    step('pivot', 0, 0),
    step('bend'),
  ];
  const macro = new CopyOffsetMacro({ steps });
  // The bend has values, so only this mark keeps it out of the form. The scale is left out for
  // being all zero, while the pivot stays although it is zero too.
  macro.steps[6].removed = true;
  const workspace = { units: 'in', swapsAxes: true } as const;
  // With z upward, y and z change places: the move of 1, 2, 0 inches becomes 25.4, 0, 50.8
  // millimetres. Rotate and skew swap axes but are not scaled. The mirror's true, 2, 0 is first
  // tidied to 1, 1, 0 and then swapped to 1, 0, 1.
  expect(macro.toCopyForm(workspace).steps.map(({ operation, x, y, z }) => [operation, x, y, z])).toEqual([
    ['move', 25.4, 0, 50.8],
    ['rotate', 1, 0, 2],
    ['skew', 1, 0, 2],
    ['mirror', 1, 0, 1],
    ['pivot', 0, 0, 0],
  ]);
});

test('a lesson is told what became of the steps that it knows, and nothing of others that change no copy', () => {
  const macro = new CopyOffsetMacro({ steps: [step('move'), step('rotate', 0, 0), step('skew'), step('twist', 0, 0)] });
  for (const known of macro.steps.slice(0, 2)) known.isTaught = true;
  // Removes one taught step and one untaught step. The move is still listed, as removed, and the
  // idle rotate is listed because it is taught; the removed skew and the idle twist vanish.
  for (const at of [0, 2]) macro.steps[at].removed = true;
  const { steps } = macro.toEditForm({ units: 'mm', swapsAxes: false });
  expect(steps.map(({ operation, removed }) => [operation, removed])).toEqual([
    ['move', true],
    ['rotate', false],
  ]);
});

test('a pivot stays above the floor, and may lie on either side of the middle', () => {
  const { steps } = new CopyOffsetMacro({ steps: [step('pivot')] });
  const limits = (['y', 'z'] as const).map((upwardAxis) => {
    // The same step gets its limits twice, which also shows that the floor of the former upward
    // axis does not linger.
    steps[0].setLimits(700, upwardAxis);
    return [steps[0].axis.y.min, steps[0].axis.z.min];
  });
  expect(limits).toEqual([
    [0, -700],
    [-700, 0],
  ]);
});

test('in another unit and with another axis up, the copies land where they did', () => {
  const macro = new CopyOffsetMacro({ steps: [step('move', 50, 30, -7), step('rotate', 15, 20, 25)] });
  // The second workspace differs in both unit and upward axis, so both parts of the conversion are
  // tested at once.
  const [before, after] = (['mm', 'in'] as const).map((units) => ({ units, swapsAxes: units === 'in' }));
  const { steps } = macro.toCopyForm(before);
  macro.convert(before, after);
  // The old z of -7 becomes y, and the old y of 30 becomes z, each divided by 25.4.
  expect(macro.steps[0].read()).toMatchObject({ x: 1.9685, y: -0.2756, z: 1.1811 });
  // Converted values are rounded, so they come back slightly off: 1.9685 inches is 49.9999
  // millimetres, not 50.
  const near = ({ operation, x, y, z }: (typeof steps)[number]) => ({
    operation,
    x: expect.closeTo(x, 2),
    y: expect.closeTo(y, 2),
    z: expect.closeTo(z, 2),
  });
  expect(macro.toCopyForm(after).steps).toMatchObject(steps.map(near));
});

test('a macro comes back from its file as it was', async () => {
  const stored = new CopyOffsetMacro({
    name: 'Bolts / ring',
    steps: [step('pivot'), step('move', true)],
    amountOfCopies: 5,
  }).toStored();
  const file = writeMacroFile(stored, MACRO_TOOL);
  // Only a mirror keeps true as 1, so the move's true has already become 0 in the stored form.
  expect([file.name, stored.steps[1].x]).toEqual(['Bolts_ring.json', 0]);
  expect(readStoredMacro(readMacroFile(await file.text(), MACRO_TOOL))).toEqual(stored);
});

test.each([
  [{ meta: { tool: 'extrusion' } }, 'Wrong macro type – expected copy-offset, got extrusion'],
  [{ meta: undefined }, 'got unknown'],
  [{ steps: [{ operationId: 'extrusion' }] }, 'operation ot supported by copy offset feature:extrusion'],
  [{ name: undefined }, 'Invalid macro format'],
  [{ steps: [{ operationId: 'melt' }] }, 'Invalid macro format'],
  [{ steps: [{ operationId: 'move', x: '20' }] }, 'Invalid macro format'],
  [{ amountOfCopies: 101 }, 'Invalid macro format'],
  [{ amountOfCopies: 0 }, 'Invalid macro format'],
])('a file with %o is refused', (fields, message) => {
  // Valid until a case overrides one member. Members set to undefined disappear in the JSON, so
  // those cases stand for files that lack them.
  const content = JSON.stringify({ name: 'Row', steps: [], meta: { tool: 'copy-offset' }, ...fields });
  expect(() => readStoredMacro(readMacroFile(content, MACRO_TOOL))).toThrow(message);
});
