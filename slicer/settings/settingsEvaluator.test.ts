/*
 * Exercises the slicer settings from the expression language up to the filled G-code. The early
 * tables check single expressions, the refusal of faulty definitions, and values derived from the
 * real definition tables. The later tests change an evaluator in place and compare it with a newly
 * built one, so propagation and notices must agree with a full evaluation.
 */
import { expect, test } from 'vitest';
import { readDefinitions } from './definitionTables';
import { evaluate, parseExpression, type SettingValue } from './expression';
import { withFilledCodes } from './placeholders';
import { dag, definitionTables, settingDefinitions } from './settingDefinitions';
import {
  LISTED_IDS,
  MATERIAL_PROFILE_IDS,
  PRINTER_IDS,
  QUALITY_PROFILE_IDS,
  VARIANCE_PROFILE_IDS,
} from './settingLists';
import { EvaluatorSettingType, noOverrides, SettingsEvaluator } from './settingsEvaluator';

/**
 * The other three maps are new for each call, but `values` is the caller's own object, which
 * setValue and deleteValue then change.
 */
const evaluatorOf = (values: Record<string, SettingValue>) =>
  new SettingsEvaluator({ ...noOverrides(), values }, definitionTables);

// Halves round upwards, as in Math.round: 3 + -2 + 0.13 gives 1.13, where rounding halves to even
// would give 0.13. The power binds tighter than the sign before it, so -4 + 0.5 gives -3.5. `or`
// yields an operand rather than a boolean.
test.each([
  ['2 + 3 * 4 - 6 / 4', 12.5],
  ['-2 ** 2 + 2 ** -1', -3.5],
  ['round(2.5) + round(-2.5) + round(0.126, 2)', 1.13],
  ["0 or '' or 'last'", 'last'],
  ["1 if not 1 == '1' and 0 else 2 if True else 3", 2],
  ['1 / 0', Infinity],
])('%s', (source, expected) => {
  expect(evaluate(parseExpression(source), {})).toBe(expected);
});

// The two expressions become settings a and b. The refusal has to come from readDefinitions
// itself, before an evaluator exists; a cycle is reported with its whole path.
test.each([
  ['b', 'a', 'a → b → a'],
  ['c', '1', '"c"'],
  ['1 +', '1', 'Unexpected end'],
  ['eval(1)', '1', 'Unknown function'],
])('faulty definitions are refused: %s, %s', (a, b, message) => {
  const setting = (value: string) => ({ label: '', description: '', type: 'float' as const, value });
  expect(() => readDefinitions({ a: setting(a), b: setting(b) })).toThrow(message);
});

// Each row gives one value and reads another that follows from it. With the same density, grid
// spaces its lines twice as far apart as lines does and cubic three times: 4 and 6 against 2.
// Density 0 must yield 0, although a division by zero is Infinity in this language.
test.each<[Record<string, SettingValue>, string, number]>([
  [{ layer_height: 0.06 }, 'top_layers', 14],
  [{ layer_height: 0.15 }, 'top_layers', 6],
  [{ layer_height: 0.2 }, 'top_layers', 4],
  [{ infill_pattern: 'grid' }, 'infill_line_distance', 4],
  [{ infill_pattern: 'cubic' }, 'infill_line_distance', 6],
  [{ infill_pattern: 'lines' }, 'infill_line_distance', 2],
  [{ infill_sparse_density: 0 }, 'infill_line_distance', 0],
  [{ max_feedrate_z_override: 4 }, 'speed_z_hop', 4],
])('%o gives %s %d', (values, id, expected) => {
  expect(evaluatorOf(values).values.values[id]).toBe(expected);
});

test('huge bounds are none, and a given null hides a bound until it is deleted', () => {
  const evaluator = evaluatorOf({});
  // The evaluator writes into these same maps, so the two names show later changes without being
  // read again.
  const { min, max } = evaluator.values;
  expect([max['speed_print'], min['material_print_temperature']]).toEqual([null, 0]);
  // Null counts as given because the evaluator asks whether the key is present, not whether it
  // holds something.
  evaluator.setValue('speed_print', EvaluatorSettingType.Min, null);
  expect(min['speed_print']).toBe(null);
  evaluator.deleteValue('speed_print', EvaluatorSettingType.Min);
  expect(min['speed_print']).toBe(0.1);
});

test('after random changes it equals a fresh one, and has reported what changed (seed 7)', () => {
  let seed = 7;
  const pick = <Item>(items: Item[]) => {
    // The product stays below 2 ** 53, so the arithmetic is exact and the sequence is the same on
    // each run; the first step turns 7 into 337897.
    seed = (seed * 48271) % 2147483647;
    return items[seed % items.length];
  };
  const given: Record<string, SettingValue> = {};
  const evaluator = evaluatorOf(given);
  // A copy that only the delegate changes: a change that goes unreported leaves an old entry here
  // and fails the last comparison.
  const shadow = structuredClone(evaluator.values);
  evaluator.delegate = {
    updated(id, type) {
      const map = (['values', 'min', 'max', 'enabled'] as const)[type];
      // A notice must come after the new result is stored, and only if it differs from the one
      // last reported.
      expect(shadow[map][id] === evaluator.values[map][id]).toBe(false);
      Object.assign(shadow[map], { [id]: evaluator.values[map][id] });
    },
  };
  for (let change = 0; change < 400; change++) {
    const id = pick(dag);
    const { type, options } = settingDefinitions[id];
    const choices = options?.map((option) => option.id) ?? (type === 'bool' ? [true, false] : [0.3, 2, 40]);
    evaluator.setValue(id, EvaluatorSettingType.Value, pick<SettingValue>(choices));
    // The setValue just above has put at least one key into `given`, so there is something to pick
    // from. The key may be the one just set.
    if (change % 3 === 0) evaluator.deleteValue(pick(Object.keys(given)), EvaluatorSettingType.Value);
  }
  expect(evaluator.values).toEqual(evaluatorOf({ ...given }).values);
  expect(shadow).toEqual(evaluator.values);
});

test('every listed setting exists', () => {
  const lists = [LISTED_IDS, PRINTER_IDS, QUALITY_PROFILE_IDS, MATERIAL_PROFILE_IDS, VARIANCE_PROFILE_IDS];
  // The fixed lengths make an entry lost or added by accident show up; they have to be changed
  // along with the lists.
  expect(lists.map(({ length }) => length)).toEqual([255, 61, 93, 33, 70]);
  expect(LISTED_IDS.filter((id) => !settingDefinitions[id])).toEqual([]);
});

test('a placeholder that names no setting may stand only in a comment', () => {
  const filled = (code: string) =>
    withFilledCodes({ machine_start_gcode: code, machine_end_gcode: '', layer_height: '0.2' })['machine_start_gcode'];
  expect(filled('G1 Z{layer_height} ;{day}')).toBe('G1 Z0.2 ;{day}');
  // The comment ends at the line break, so the second line is code. Every plain object inherits
  // `constructor`, so a lookup that accepts inherited keys would wrongly find a value.
  expect(() => filled(';fast\nG1 F{constructor}')).toThrow('{constructor}');
});
