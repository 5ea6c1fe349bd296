// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { flattenValues } from './reportedValues';

test.each([
  ['a text and an error', ['a', new Error('b')], { message: 'a\r\nb', errorValues: ['a'], name: 'Error' }],
  ['a record with a context of its own', [{ message: 'a', context: 'mine' }], { message: 'a', context: 'mine' }],
  ['a list', [['a', 5]], { message: 'a', errorValues: ['a', 5] }],
  ['nothing', [undefined, null, ''], { message: '', errorValues: [] }],
  ['a record with values', [{ errorValues: [1] }], { errorValues: [], _errorValues: [1] }],
])('joins %s', (_, values, expected) => {
  expect(flattenValues(values)).toMatchObject(expected);
});
