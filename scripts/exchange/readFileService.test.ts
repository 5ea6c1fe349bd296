// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { Services } from '../core/services';
import './readFileService';

test('files are read as text or byte by byte, and told apart by their first characters', async () => {
  const { readFileService } = Services;
  const file = (text: string) => new Blob([text]);
  expect(await readFileService.readTextFile(file('Größe'))).toBe('Größe');
  expect(await readFileService.readBinaryFile(file('ö'))).toBe('\xc3\xb6');
  const plain = 'a'.repeat(100);
  expect(await Promise.all([`${plain}ö`, `ö${plain}`].map((text) => readFileService.isBinaryFile(file(text))))).toEqual(
    [false, true],
  );
});
