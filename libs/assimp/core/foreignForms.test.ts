import { strToU8, zipSync } from 'fflate';
import { expect, test } from 'vitest';
import { makeBox, toModelMesh } from '../../../tests/exchangeFiles';
import type { Bytes } from '../../native/messages';
import { Companions } from './companions';
import { findOtherContents } from './contents';
import { type ForeignModule, readForeign } from './readers/readForeign';
import { readOff } from './readers/readOff';
import { narrowText } from './textForm';
import { writeGlb } from './writers/writeGltf';

const toBytes = (text: string) => strToU8(text) as Bytes;
const square = '4 1 0\n0 0 0\n1 0 0\n1 1 0\n0 1 0\n';

test.each([
  ['of faces, up to 255', `OFF\n# a note\n${square}4 0 1 2 3 255 0 0`, [1, 0, 0]],
  ['of points, up to 1', `COFF 4 1 0\n${square.slice(6).replaceAll('0\n', '0 0 0.5 1 1\n')}4 0 1 2 3`, [0, 0.5, 1]],
])('an OFF file keeps its colours: %s', (_, text, color) => {
  const [{ colors = [] }] = readOff(toBytes(text), 'a')?.meshes ?? [];
  expect([...colors]).toEqual(Array.from({ length: colors.length / 3 }, () => color).flat());
  expect(colors.length).toBeGreaterThan(0);
});

test.each(['utf16le', 'utf16be'])('a text of two bytes for each character is read like any other: %s', (form) => {
  const wide = Buffer.from('\ufeffv 1 é', 'utf16le');
  if (form === 'utf16be') wide.swap16();
  expect(new TextDecoder().decode(narrowText(new Uint8Array(wide)))).toBe('v 1 é');
});

test('a scene whose animation the module cannot write comes by way of the older form, whose length it misstates', () => {
  const older = Uint8Array.from([...toBytes('glTF'), ...[1, 0, 0, 0], ...[9, 0, 0, 0], 0, 0]);
  const answer = (content: Uint8Array, code = 'no_error') => ({
    IsSuccess: () => code === 'no_error',
    GetErrorCode: () => code,
    FileCount: () => 1,
    GetFile: () => ({ GetContent: () => content }),
  });
  const module: ForeignModule = {
    ConvertFile(_name, format, bytes) {
      if (format === 'glb') return answer(older);
      return bytes[8] === older.length
        ? answer(writeGlb({ meshes: [toModelMesh(makeBox())] }))
        : answer(bytes, 'export_error');
    },
  };
  expect(readForeign(toBytes('<COLLADA/>'), new Companions({}, ''), 'a.x', module).meshes).toHaveLength(1);
});

test.each([
  ['a.dxf', toBytes('0\nSECTION\n2\nENTITIES\n0\nLINE\n8\n0\n0\nLINE\n8\n0\n0\nEOF'), 'line: 2'],
  ['a.dxf', toBytes('0\nSECTION\n2\nENTITIES\n0\nVIEWPORT\n0\nENDSEC\n0\nEOF\n'), 'is empty'],
  ['a.dxf', toBytes('0\nSECTION\n2\nENTITIES\n0\nMESH\n8\n0\n0\nENDSEC\n0\nEOF\n'), 'mesh: 1'],
  ['a.fbx', toBytes('; FBX 6.1.0 project file\nFBXHeaderExtension:  {\n\tFBXVersion: 6100\n'), 'FBX 6.1,'],
  ['a.fbx', strToU8('Kaydara FBX Binary  \0\x1a\0\x70\x17\0\0', true) as Bytes, 'FBX 6,'],
  ['a.dae', toBytes('<?xml version="1.0"?>\n<COLLADA version="1.3.1">'), 'COLLADA 1.3,'],
  ['a.3mf', zipSync({ 'a.model': strToU8('<b:beams><b:beam v1="0" v2="1"/></b:beams>') }) as Bytes, '1 beams'],
  ['a.ply', toBytes('ply\nformat ascii 1.0\nelement vertex 3\nend_header\n'), '3 points'],
  ['a.glb', toBytes('<!DOCTYPE html><html>'), 'web page'],
])('a file without surfaces says what it holds: %s', (name, bytes, contents) => {
  expect(findOtherContents(name, bytes)?.message).toContain(contents);
});

test.each([
  ['a.dxf', '0\nSECTION\n2\nENTIT'],
  ['a.fbx', 'Kaydara FBX Binary'],
  ['a.fbx', '; FBX 7.3.0 project file\nFBXVersion: 7300'],
  ['a.dae', '<COLLADA version="1.4.1">'],
])('a file that breaks off holds nothing else: %s, case %#', (name, text) => {
  expect(findOtherContents(name, toBytes(text))).toBeUndefined();
});
