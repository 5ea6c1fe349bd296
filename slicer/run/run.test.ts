import { Box3, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { box, PLAIN_PRINTER, trialPrint } from '../../tools/slicer/trialPrint';
import { engineOriginOf } from '../objects/positions';
import { AbsentPieces } from './absentPieces';
import { GCodeStorage } from './gcodeStorage';
import { OutputParser } from './outputParser';
import { outputNameFor } from './slicerEngine';

test.each([
  ['bracket.stl', 'x3g', 'bracket.x3g'],
  ['.stl', 'gcode', 'object.gcode'],
  ['part.v-2', 'gcode', 'part.v-2.gcode'],
])('%s as %s is saved as %s', (model, type, expected) => {
  expect(outputNameFor(model, type)).toBe(expected);
});

test('the storage hands out exactly the header and the layers, and begins anew', () => {
  const storage = new GCodeStorage();
  for (const byte of [2, 3]) storage.append(new Uint8Array(1500).fill(byte));
  storage.setPrefix(Uint8Array.of(1));
  storage.finalize();
  const file = storage.stealArrayBuffer();
  expect([file.length, file[0], file[1500], file[3000], storage.size]).toEqual([3001, 1, 2, 3, 0]);
});

test('the log gives warnings and status texts, and nothing else', () => {
  const heard: string[] = [];
  const parser = new OutputParser({
    delegate: { warning: (text) => heard.push(`! ${text}`), status: (text) => heard.push(text) },
  });
  const log = [
    '[WARNING] Mesh has holes',
    '[DEBUG] Sending layer data for layer 3 of 120.',
    '[DEBUG] Processing gaps',
    'Hello',
  ];
  for (const line of log) parser.printErr(line);
  expect(heard).toEqual(['! Mesh has holes', 'Making 3D preview for layer 117 of 120', 'Processing gaps']);
});

test.each([true, false])(
  'an open object beside a closed one is missed, with the origin in the centre: %s',
  async (isCentred) => {
    const values = { ...PLAIN_PRINTER, adhesion_type: 'raft', machine_center_is_zero: isCentred };
    const toLayers = engineOriginOf(values).negate();
    const places = [-30, 30].map((x) =>
      new Box3(new Vector3(x - 5, -5, 0), new Vector3(x + 5, 5, 2)).translate(toLayers),
    );
    const countAbsent = async (firstCorner: number) => {
      const pieces = new AbsentPieces(places);
      const print = await trialPrint([box(10, 10, 2, -30), box(10, 10, 2, 30).slice(firstCorner)], values);
      for (const layer of print.layers) pieces.noteLayer(layer);
      return pieces.count;
    };
    expect([await countAbsent(0), await countAbsent(18)]).toEqual([0, 1]);
  },
);
