import { Box3, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { box, PLAIN_PRINTER, trialPrint, type Values } from '../../tools/slicer/trialPrint';
import { joined } from '../../tools/slicer/trialScenes';
import { engineOriginOf } from '../objects/positions';
import { AbsentPieces } from './absentPieces';
import { GCodeStorage } from './gcodeStorage';
import { OutputParser } from './outputParser';
import { outputNameFor } from './slicerEngine';
import { ThinParts } from './thinParts';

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
    const listAbsent = async (firstCorner: number) => {
      const pieces = new AbsentPieces(places);
      const print = await trialPrint([box(10, 10, 2, -30), box(10, 10, 2, 30).slice(firstCorner)], values);
      for (const layer of print.layers) pieces.noteLayer(layer);
      return pieces.list();
    };
    expect([await listAbsent(0), await listAbsent(18)]).toEqual([[], [1]]);
  },
);

test.each([
  ['open, with a few lines at its foot', 4, [0]],
  ['a plate under what cannot be printed', 10, []],
])('an object of which only the foot is printed: %s', async (_, width, expected) => {
  const solid = joined(box(width, width, 0.4), box(10, 10, 20).slice(18));
  const place = new Box3(new Vector3(-5, -5, 0), new Vector3(5, 5, 20));
  const pieces = new AbsentPieces([place.translate(engineOriginOf(PLAIN_PRINTER).negate())]);
  for (const layer of (await trialPrint([solid], PLAIN_PRINTER)).layers) pieces.noteLayer(layer);
  expect(pieces.list()).toEqual(expected);
});

const CORE = box(30, 30, 20);
const fin = (thickness: number) => box(20, thickness, 20, 25, 3);
const THIN = box(50, 0.35, 20, 0, 25);
/** The missing side is wider than the gaps that the engine closes. */
const open = (height: number, z: number) => box(30, 30, height, 0, 0, z).slice(18);

test.each([
  ['walls on a floor', [box(50, 50, 1), THIN], {}, [{ at: 0, hasGaps: false }]],
  ['walls that the settings ask for', [box(50, 50, 1), THIN], { fill_outline_gaps: true }, []],
  ['a fin beside a core', [CORE, fin(0.35)], {}, [{ at: 0, hasGaps: false }]],
  ['a fin as wide as its lines, on a raft', [CORE, fin(0.8)], { adhesion_type: 'raft' }, []],
  ['a plate whose height is no whole layers', [box(60, 60, 1)], { layer_height: 0.3, layer_height_0: 0.3 }, []],
  ['a step whose height is no whole layers', [box(60, 30, 2.06), box(30, 30, 10)], {}, []],
  ['an open part on a closed one', [CORE, open(15, 10)], {}, [{ at: 0, hasGaps: true }]],
  ['an open part on a single layer', [box(30, 30, 0.2), open(20, 0)], {}, [{ at: 0, hasGaps: true }]],
  ['layers of varying height', [CORE, fin(0.8)], { adaptive_layer_height_enabled: true }, []],
])('parts that are thinner than a line are missed: %s', async (_, parts, changes, expected) => {
  const values: Values = { ...PLAIN_PRINTER, ...changes };
  const solid = joined(...parts);
  const { layers } = await trialPrint([solid], values);
  const check = new ThinParts([[solid]], engineOriginOf(values), Number(values['layer_height']), 0.4);
  for (const layer of layers) check.noteLayer(layer);
  expect(check.list([])).toEqual(expected);
});
