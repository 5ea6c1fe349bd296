import { expect, test, vi } from 'vitest';
import { Base64Encoding } from './Base64Encoding';
import './UUID_Process';

test('typed arrays come back from their literals, with the whole buffer', () => {
  const buffer = new Float32Array([1, 2.5, -3, 4]).buffer;
  const literal = Base64Encoding.encodeTypedArray(new Float32Array(buffer, 4, 2), true);
  expect(Base64Encoding.decodeTypedArray(literal)).toEqual(new Float32Array([1, 2.5, -3, 4]));
  const large = new Uint8Array(100_000).map((_, index) => index);
  const copy = Base64Encoding.decodeTypedArray(Base64Encoding.encodeTypedArray(large), 'Uint8Array');
  expect(Buffer.compare(new Uint8Array(copy.buffer), large)).toBe(0);
  expect(() => Base64Encoding.decodeTypedArray('AAAA')).toThrow('no kind of typed array');
  expect(() => Base64Encoding.decodeTypedArray('encoded-array:Array:AAAA')).toThrow('"Array"');
});

test('ids are numbered without gaps, and one millisecond gives one id', () => {
  vi.useFakeTimers({ now: 1_700_000_000_000 });
  const ids = new UUID_Process();
  for (let count = 0; count < 3; count++) ids.add_prefix('box');
  expect(new Set(ids.getIndexArray('box').data.map(({ uuid_custom }) => uuid_custom)).size).toBe(1);
  ids.deleteID('box', 1);
  expect(ids.getIndexArray('box').data.map(({ index }) => index)).toEqual([0, 1]);
  ids.add_prefix('box');
  expect(ids.getUUID('box', 2)).toMatch(/^box_[\da-f-]{36}_2$/);
  for (let count = 0; count < 4; count++) ids.add_prefix('box');
  expect(ids.caculatePageStructure(3)[0]?.pageIndexs.map(({ data }) => data)).toEqual([[0, 1, 2], [3, 4, 5], [6]]);
  vi.useRealTimers();
});
