/*
 * Checks how references in text, record and list form become callables, and how conditions and
 * tooltips build on them. Small stand-alone services are registered once before the tests, and the
 * references name them. Some tests compare callables by identity, since equal references must
 * share one cached result. The mocks are shared by the whole file, so call counts depend on the
 * order of the tests.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import '../../core/expressions/Expressions';
import { type ServiceName, Services } from '../../core/services';
import { compileCondition, compileTooltipsCollectionToFactory } from '../hints/tooltips';
import { resolveFunction } from './codeReferences';

const probe = {
  a: vi.fn(() => 1),
  b: vi.fn(() => 2),
  c: vi.fn(() => 3),
  // Answers how many arguments arrived, which shows whether leading ones were added.
  sum: (...values: number[]) => values.length,
  fail() {
    throw new Error('broken member');
  },
};

function addService(name: string, service: object): void {
  Services.addConstant(name as ServiceName, service as never);
}

// Services are looked up when a reference is resolved, not when it is called, so they must exist
// before the first test resolves one.
beforeAll(() => {
  vi.stubGlobal('reportAppError', vi.fn());
  addService('probe', probe);
  addService('uiContext', { undoCount: 2, add: (value: number) => value + 2 });
  addService('other', { undoCount: 5, size: 5 });
  addService('hintsManager', { makeHintInfo: (text: string, severity: string) => ({ text, severity }) });
  addService('localizationService', { createTextFactory: (text: string) => () => text });
});

test('several references run in order with the same argument', () => {
  const run = resolveFunction('probe/a; probe/b; ;probe/c');
  // 3 is the answer of the last step, probe/c. The blank piece between the semicolons is dropped.
  expect(run('value')).toBe(3);
  for (const member of [probe.a, probe.b, probe.c]) expect(member).toHaveBeenCalledExactlyOnceWith('value');
  expect(resolveFunction('probe/a; probe/b; ;probe/c')).toBe(run);
});

// The expression on several services adds 2 and 5. The list answers 2 because probe/b comes last,
// and the constant word is found only after trimming.
test.each([
  ['a plain expression', 'undoCount + 1', 3],
  ['an expression on a service', 'with other do undoCount', 5],
  ['an expression on several', 'for uiContext, other do uiContext.undoCount + other.undoCount', 7],
  ['a list', ['probe/a', { service: 'other', method: 'toString' }, 'probe/b'], 2],
  ['a constant word', ' never ', false],
])('resolves %s', (_, reference, expected) => {
  expect(resolveFunction(reference)()).toBe(expected);
});

test('the same text on another default service is another reference', () => {
  expect(resolveFunction('undoCount')()).toBe(2);
  expect(resolveFunction('undoCount', 'other')()).toBe(5);
});

test('a record puts its arguments first', () => {
  const record = { service: 'probe', method: 'sum', args: [1, 2] };
  // Two leading arguments and the one given here make 3.
  expect(resolveFunction(record)(3)).toBe(3);
  // The copy is another object with the same JSON text, and that text is the cache key.
  expect(resolveFunction({ ...record })).toBe(resolveFunction(record));
});

// "count/2" has a slash after its first character, so it is read as service and method, not as a
// division. The second " do " makes the split ambiguous, which is refused.
test.each([
  ['count/2', 'Unknown service: count'],
  ['probe/missing', 'Invalid text generation method reference probe/missing'],
  ['with uiContext do a do b', 'Invalid text generation method reference'],
  [{ service: 'probe', method: 'sum', args: 'text' }, 'arguments list must be an array'],
  ['', 'Invalid text generation method reference'],
])('refuses %j', (reference, message) => {
  expect(() => resolveFunction(reference as string)).toThrow(message);
});

test('an expression that throws is reported and stays usable', () => {
  const run = resolveFunction('with probe do fail()');
  // The error is caught inside the callable: the caller gets undefined and the report is made
  // once.
  expect(run()).toBeUndefined();
  expect(globalThis.reportAppError).toHaveBeenCalledOnce();
});

test.each([
  [null, false],
  ['', false],
  ['always', true],
  ['undoCount == 2', true],
  ['with other do size == 5', true],
])('the condition %j is %j', (condition, expected) => {
  expect(Boolean(compileCondition(condition)({ undoCount: 2 }))).toBe(expected);
});

test('the first tooltip that applies gives the hint', () => {
  // The first entry never applies, so the plain string gives the hint, with severity "info". When
  // none applies the answer is an empty text.
  const hint = compileTooltipsCollectionToFactory([{ when: 'never', text: 'No' }, 'Plain']);
  expect(hint()).toEqual({ text: 'Plain', severity: 'info' });
  expect(compileTooltipsCollectionToFactory([{ when: false, text: 'No' }])()).toBe('');
});
