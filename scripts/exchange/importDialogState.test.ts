import { expect, test } from 'vitest';
import { judgeResult, type RequestedFile, readResult } from './importDialogState';

const names = (files: readonly RequestedFile[]) => files.map(({ filename }) => filename);

test('what a model asks for is found whatever its spelling, and listed once', () => {
  const requested_files = ['./a.mtl', '..\\textures/Wood.PNG', 'a.mtl', 'sub/../stone.jpg'];
  const files = { 'A.mtl': new Uint8Array(0) };
  const result = readResult({ success: false, error: 'no', requested_files }, files, 'log');
  expect(result.requested_files).toEqual([
    { filename: 'a.mtl', exists: true },
    { filename: 'textures/Wood.PNG', exists: false },
    { filename: 'stone.jpg', exists: false },
  ]);
  const before = judgeResult(result, []);
  expect([names(before.missing), before.isShown]).toEqual([['textures/Wood.PNG', 'stone.jpg'], true]);
  const chosen = judgeResult(result, ['other/wood.png', 'x.txt']);
  expect([chosen.supplied, names(chosen.missing), chosen.isShown]).toEqual([['other/wood.png'], ['stone.jpg'], false]);
});
