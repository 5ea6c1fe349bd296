/*
 * Slices small solids and compares what comes back: G-code, layer records, estimates and progress.
 * The G-code is read into facts of its own, so that the layers and estimates can be held against
 * the file instead of against themselves. Further tests cover the limits of the plate, heating,
 * the counting modes a start code leaves behind, damaged meshes and failures. The expected numbers
 * depend on the settings in PLAIN_PRINTER, so a change there can shift many of them.
 */
import { describe, expect, test, vi } from 'vitest';
import { deviation, readGcodeFacts } from '../../tests/gcodeFacts';
import {
  box,
  PLAIN_PRINTER,
  printRequest,
  requestFor,
  settingTexts,
  type Triangles,
  tables,
  trialPrint,
  type Values,
} from '../../tools/slicer/trialPrint';
import { joined, tube } from '../../tools/slicer/trialScenes';
import { type Bytes, type LayerOptimized, LineType, type SlicerWorkerAnswer } from './schema';

// Some tests slice several times in a row, hence two minutes for each.
vi.setConfig({ testTimeout: 120_000 });

const CUBE = [box(20, 20, 20)];
const SLAB = [box(20, 20, 1)];
/**
 * A bar 40 mm wide on a stem 10 mm wide: it overhangs by 15 mm on both sides and so needs support.
 */
const T = [joined(box(10, 10, 20), box(40, 10, 5, 0, 0, 20))];
/**
 * For filament of 1.75 mm: about 2.405 mm², by which a volume is divided to get a length.
 */
const FILAMENT_AREA = Math.PI * 0.875 ** 2;

const print = (objects: Triangles[], values: Values = {}) => trialPrint(objects, { ...PLAIN_PRINTER, ...values });
const factsOf = async (objects: Triangles[], values?: Values) => readGcodeFacts((await print(objects, values)).gcode);
/**
 * The copy starts at offset 0 of its own buffer; a Float32Array cannot be laid over bytes whose
 * offset is no multiple of 4.
 */
const floats = (bytes: Bytes) => new Float32Array(new Uint8Array(bytes).buffer);
const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0);

/**
 * Undoes the arithmetic of LayerPath: a width was stored as volume / (length * thickness) and a
 * speed as length / seconds, so volume and time can be won back for each move.
 */
function movesOf(layers: LayerOptimized[]) {
  return layers.flatMap(({ pathSegment: [path] }) => {
    const [points, widths, thicknesses, speeds] = [
      path.points,
      path.lineWidth,
      path.lineThickness,
      path.lineFeedrate,
    ].map(floats);
    return [...path.lineType].map((type, move) => {
      // Move i runs from point i to point i + 1, so the four numbers from index 2i on are its two
      // ends.
      const [fromX, fromY, x, y] = points.subarray(move * 2);
      const length = Math.hypot(x - fromX, y - fromY);
      return { type, x, y, seconds: length / speeds[move], volume: length * widths[move] * thicknesses[move] };
    });
  });
}

// The numbers in a row are layers, millimetres of filament, seconds and the leftmost extruded x.
// With the middle at 110, the cube's edge is at 100 and its outer line runs at 100.2; the right
// side must mirror that at 220 - 100.2 = 119.8.
test.each<[string, Triangles[], Values, number, number, number, number]>([
  ['cube', CUBE, {}, 100, 1269.6, 1034, 100.2],
  ['solid cube', CUBE, { infill_sparse_density: 100 }, 100, 3344.1, 3414, 100.2],
  ['gyroid cube', CUBE, { infill_pattern: 'gyroid' }, 100, 1265.9, 1009, 100.2],
  ['cube on a raft', CUBE, { adhesion_type: 'raft' }, 104, 2011.5, 1595, 85.2],
  ['tube with a brim', [tube(15, 12, 30, 64)], { adhesion_type: 'brim' }, 150, 2136.6, 1893, 87.21],
  ['T with support', T, { support_enable: true }, 125, 1427.9, 1286, 90.2],
])(
  '%s: file, header, estimates and layers tell one truth',
  async (_, objects, values, layers, filament, time, left) => {
    const result = await print(objects, values);
    const facts = readGcodeFacts(result.gcode);
    expect([facts.layers, result.layers.length]).toEqual([layers, layers]);
    expect(facts.extruded.x).toEqual([expect.closeTo(left, 1), expect.closeTo(220 - left, 1)]);
    expect(deviation(facts.filament, filament)).toBeLessThan(0.01);
    expect(deviation(facts.header.seconds, time)).toBeLessThan(0.04);

    const moves = movesOf(result.layers);
    const { materialEstimates = [], ...times } = result.estimates ?? {};
    // The times by line type and the times of the single moves are two separate ways to the same
    // total.
    for (const seconds of [sum(Object.values(times)), sum(moves.map((move) => move.seconds))]) {
      expect(deviation(seconds, facts.header.seconds)).toBeLessThan(0.02);
    }
    for (const volume of [materialEstimates[0].materialAmount, sum(moves.map((move) => move.volume))]) {
      expect(deviation(volume / FILAMENT_AREA, facts.header.filament)).toBeLessThan(0.02);
    }
    // The stem covers x from 105 to 115, so support within 5 mm of the middle would run into it.
    // The check compares by reference and applies only to the row that uses T itself.
    const support = moves.filter(({ type }) => type === LineType.Support);
    if (objects === T)
      expect([support.length > 0, support.every(({ x }) => Math.abs(x - 110) > 5)]).toEqual([true, true]);
    expect(result.progress).toEqual(result.progress.toSorted((a, b) => a - b));
    expect(result.progress.at(-1)).toBe(1);
  },
);

// The flavours come from the setting's own options, so a newly added one is tested without a
// change here.
test.each((tables.settingDefinitions['machine_gcode_flavor'].options ?? []).map(({ id }) => id))(
  'the flavour %s gives the same layers, and ends with a cold nozzle',
  async (flavor) => {
    const { layers, gcode, estimates } = await print(CUBE, { machine_gcode_flavor: flavor, machine_end_gcode: 'M84' });
    // Travels carry no volume and may go beyond the cube, so only extruding moves count.
    const xs = movesOf(layers).flatMap(({ x, volume }) => (volume > 0 ? [x] : []));
    // Points are stored as 32-bit floats, so exact equality needs the expected values rounded the
    // same way.
    expect([layers.length, Math.min(...xs), Math.max(...xs)]).toEqual([100, Math.fround(100.2), Math.fround(119.8)]);
    // 3053 mm³ / 2.405 mm² is about 1269 mm, the filament of the plain cube above.
    expect(deviation(estimates?.materialEstimates[0].materialAmount ?? 0, 3053)).toBeLessThan(0.02);
    // UltiGCode printers manage their heat themselves, so no cooling line is written for them.
    const cooling = flavor === 'UltiGCode' ? '' : 'M104 S0\n';
    expect(gcode.replaceAll('\r', '').endsWith(`M84\n${cooling};End of Gcode\n`)).toBe(true);
    expect(gcode).not.toMatch(/:6666|2\.14748e/);
  },
);

describe('the plate', () => {
  const ROUND = { machine_shape: 'elliptic', machine_width: 170, machine_depth: 170, machine_center_is_zero: true };
  // The y of this area runs against that of the models: a box at y -100 runs into it, while one at
  // +100 prints.
  const FRONT_CLIP = { machine_disallowed_areas: '[[[-5,90],[5,90],[5,110],[-5,110]]]' };

  // The brim's outer line lies 7.8 mm outside the model: 105 + 7.8 is 2.8 more than the half width
  // of 110. On the round plate the outer line's corner is 64.8 * √2 = 91.6 mm from the middle, 6.6
  // more than the radius of 85.
  test.each<[Triangles[], Values, string]>([
    [[box(210, 40, 1)], { adhesion_type: 'brim' }, 'the skirt or brim reaches 2.8 mm over the edge'],
    [CUBE, { adhesion_type: 'raft', machine_height: 20 }, 'the model reaches 1.1 mm above'],
    [SLAB, { adhesion_type: 'raft', raft_airgap: -5 }, 'mm below the plate'],
    [[box(130, 130, 0.4)], ROUND, 'the model reaches 6.6 mm over the edge of the plate, which is round'],
    [[box(40, 2, 0.4, 0, -100)], FRONT_CLIP, 'mm into an area that the printer keeps free'],
  ])('refuses what sticks out: %#', async (objects, values, words) => {
    await expect(print(objects, values)).rejects.toThrow(new RegExp(`^The print does not fit the printer: .*${words}`));
  });

  test.each<[Triangles[], Values]>([
    [[box(210, 40, 1)], {}],
    [[box(110, 110, 0.4)], ROUND],
    [[box(40, 2, 0.4, 0, 100)], FRONT_CLIP],
  ])('takes what fits: %#', async (objects, values) => {
    expect((await print(objects, values)).layers).not.toEqual([]);
  });

  test('pulls travels and hops back into the volume', async () => {
    // All three blocks touch the front edge: -110 in the model is y 0 in the G-code, so a travel
    // that swings wide there would leave the plate.
    const blocks = [box(10, 10, 1, -105, -105), box(10, 10, 1, 105, -105), box(40, 50, 1, 0, -85)];
    const { gcode, layers } = await print(blocks);
    // The slab is 1 mm high and the printer 1.2 mm, so the hop has to be cut off at exactly 1.2.
    const hopping = await factsOf(blocks, { retraction_hop_enabled: true, machine_height: 1.2 });
    expect([readGcodeFacts(gcode).moved.y[0], hopping.moved.z[1]]).toEqual([0, 1.2]);
    const diving = await factsOf(blocks, { retraction_hop_enabled: true, retraction_hop: -3 });
    expect(diving.moved.z[0]).toBeGreaterThanOrEqual(0);
    expect(Math.min(...movesOf(layers).map(({ y }) => y))).toBe(0);
    expect(gcode).toContain(';MINY:0\n');
  });
});

// The wait belongs before the start code, ahead of G28. Only where that code sets another heat, as
// with S150 for probing, does it go behind. The last row prints below 150 °C, which M302 in the
// start code permits.
test.each<[Values, RegExp]>([
  [{ material_print_temp_wait: false }, /M109 S200\nG28/],
  [{ material_print_temp_prepend: false }, /M109 S200\nG28/],
  [{ material_print_temp_prepend: false, machine_gcode_flavor: 'Makerbot' }, /M104 S200\nM116\nG28/],
  [{ machine_start_gcode: 'M104 S150 ;for probing\nG29' }, /G29\nM109 S200\n/],
  [{ material_print_temperature: 100, machine_start_gcode: 'M302 S70' }, /M109 S100\n/],
])('waits for the heat before the first layer: %o', async (values, expected) => {
  // Only the part before the first layer is searched, so a later M109 cannot satisfy the test.
  expect((await print(SLAB, values)).gcode.split(';LAYER:')[0]).toMatch(expected);
});

// In the second row the blank after M83 shows that the line is the engine's own: a line added
// behind the start code would end right after the number.
test.each<[Values, string]>([
  [{ machine_start_gcode: 'M83\nG1 E2' }, 'G1 E2\nM82\n'],
  [{ machine_start_gcode: 'M83\nG1 E2', relative_extrusion: true }, 'G1 E2\nM83 '],
  [{ machine_start_gcode: 'G91\nG1 Z5' }, 'G1 Z5\nG90\n'],
])('a start code that leaves the printer counting relatively does not spoil the print: %o', async (values, lines) => {
  const { gcode } = await print(SLAB, values);
  const { filament, header } = readGcodeFacts(gcode);
  expect(gcode).toContain(lines);
  expect(deviation(filament, header.filament)).toBeLessThan(0.01);
});

test('objects that overlap, fall into open pieces, are turned inside out or shrink print as the plain one', async () => {
  const [slab] = SLAB;
  const broken = new Float32Array([...slab, 0, 0, 0, NaN, 1, 1, 2, 2, Infinity]);
  // Swaps the second and third corner of each triangle, which reverses its winding: index 12 takes
  // its number from 12 - 3 + 6 = 15.
  const insideOut = slab.map((_, at) => slab[at - (at % 9) + [0, 1, 2, 6, 7, 8, 3, 4, 5][at % 9]]);
  const plain = await factsOf(SLAB);
  for (const [objects, values] of [
    [[slab, slab], {}],
    [[slab.slice(0, 27), slab.slice(27)], {}],
    [[insideOut], {}],
    [[broken], {}],
    [SLAB, { material_shrinkage_percentage: 0.9 }],
  ] satisfies [Triangles[], Values][]) {
    const facts = await factsOf(objects, values);
    expect(facts.extruded).toEqual(plain.extruded);
    expect(deviation(facts.filament, plain.filament)).toBeLessThan(0.005);
  }
});

describe('a failure says why and sends no G-code', () => {
  const changed = (values: Values) => requestFor(SLAB, settingTexts({ ...PLAIN_PRINTER, ...values }));
  // Takes one setting out, so that the request is well formed but incomplete.
  const { wall_line_count: _, ...incomplete } = settingTexts(PLAIN_PRINTER);

  test.each<[string, Bytes]>([
    ['layer height of 0', changed({ layer_height: 0 })],
    ['wall_line_count', requestFor(SLAB, incomplete)],
    ['without any speed', changed({ speed_wall_0: 0, cool_min_layer_time: 0, speed_slowdown_layers: 0 })],
    ['no number', changed({ wall_0_material_flow: NaN })],
    ['The nozzle would be too cold', changed({ material_print_temperature: 20, machine_start_gcode: ';M302' })],
    ['could not be read', new Uint8Array([10, 200, 1, 2])],
  ])('%s', async (reason, request) => {
    const answers: SlicerWorkerAnswer[] = [];
    await expect(printRequest(request, answers)).rejects.toThrow(reason);
    // Progress may already have been reported when a check fails; layers, estimates and G-code may
    // not.
    expect(answers.filter((answer) => answer.fn === 'pb' && !answer.args[0].endsWith('Progress'))).toEqual([]);
  });
});

// Each row is a list of arguments, so the first passes an empty list of objects. The second passes
// a single flat triangle, which encloses no volume. The skirt is asked for to show that it is not
// printed on its own.
test.each([[[]], [[new Float32Array([0, 0, 0, 9, 0, 0, 0, 9, 0])]]])(
  'nothing printable finishes without layers: %#',
  async (objects) => {
    expect(await print(objects, { adhesion_type: 'skirt' })).toMatchObject({ isFinished: true, layers: [], gcode: '' });
  },
);
