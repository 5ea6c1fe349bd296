/*
 * Checks the shape generators by building real geometry and the macro format by packing and
 * unpacking. The geometry tests compare volumes and vertex counts, so they notice a changed shape
 * even when it is still a valid solid.
 */
import { expect, test } from 'vitest';
import '../../kernel/threekv';
import type { Geometry } from '../../kernel/geometry/geometry';
import type { ProfileGeometry } from '../../kernel/geometry/sketch/profileGeometry';
import { solidOf } from '../../tests/kernel/meshes';
import { GENERATORS } from './generators';
import { readStack } from './generators/shapeStack';
import { type PrimitiveParameters, readValues } from './primitiveParameters';
import { packMacro, unpackMacro } from './shapeMacro';

/**
 * Fills the parameters that were left out through readValues, as in real input, and reduces each
 * piece to what the table compares.
 */
async function build(tool: string, parameters: PrimitiveParameters) {
  const pieces = await GENERATORS[tool].build(readValues(GENERATORS[tool], parameters), [0, 0, 0]);
  return pieces.map(({ type, geometry }) => {
    // Solid means both: no open edge, and faces that point outwards.
    const { closed, outward, volume } = solidOf(geometry as Geometry);
    return { type, isSolid: closed && outward, volume: Math.round(volume) };
  });
}

const WAIST = { topRadius: 30, bottomRadius: 30 };
/**
 * Three equal segments with the default values, stored as JSON text.
 */
const THREE = { segments: JSON.stringify([{}, {}, {}].map(() => readStack({}).segments[0])), current: 1 };

test.each<[string, PrimitiveParameters, number[]]>([
  ['shapeGenerator', {}, [445_808]],
  ['shapeGenerator', { topRadius: 80, bottomRadius: 80 }, [1_141_268]],
  ['shapeGenerator', { ...THREE, ...WAIST }, [1_052_106]],
  ['spiralGenerator', {}, [15_214]],
  ['screwGenerator', { generateNut: true }, [1_331_036, 1_699_291]],
  ['gearGenerator', {}, [71_613]],
])('%s with %j makes closed solids', async (tool, parameters, volumes) => {
  const pieces = await build(tool, parameters);
  expect(pieces.every(({ isSolid }) => isSolid)).toBe(true);
  // Volumes are rounded and may differ by less than 10. A piece without an expected volume gives
  // NaN, which fails the comparison.
  for (const [at, { volume }] of pieces.entries()) expect(Math.abs(volume - volumes[at])).toBeLessThan(10);
});

test('a spiral of one edge winds as often as the tube', async () => {
  const parameters = { edges: 1, revolutions: 150 };
  const [{ geometry }] = await GENERATORS['spiralGenerator'].build(
    readValues(GENERATORS['spiralGenerator'], parameters),
    [0, 0, 0],
  );
  const places = (geometry as ProfileGeometry).getVertices();
  // Counts the steps from z at or above 0 to z below it, which happens once per turn around the
  // axis.
  const crossings = places.filter(({ z }, at) => at > 0 && z < 0 && places[at - 1].z >= 0);
  expect([places.length, crossings.length]).toEqual([101, 3]);
});

test('a macro keeps its place in the scene when the axes change, and a broken one is refused', () => {
  const place = { positionX: 1, positionY: 2, positionZ: 3, rotationX: 4, rotationY: 5, rotationZ: 6 };
  const macro = packMacro('Vase', readStack(THREE), place, 'XZY');
  expect(unpackMacro(macro, 'XZY')).toMatchObject({ placement: place, segments: [{}, {}, {}] });
  // Packed under 'XZY' and read under 'XYZ', Y and Z trade places: position 2 and 3 become 3 and
  // 2, rotation 5 and 6 become 6 and 5.
  expect(unpackMacro(macro, 'XYZ').placement).toMatchObject({ positionY: 3, positionZ: 2, rotationY: 6, rotationZ: 5 });
  expect(unpackMacro({ segments: [{ topRadius: 0 }] }, 'XZY').segments[0]).toMatchObject({ topRadius: 50 });
  // Values that are too small are raised to their minimum, -5 to 0.1 and 2 edges to 3, while a
  // negative twist is valid and stays. The radius of 0 above is treated differently and reads as
  // 50.
  const tooSmall = { segments: [{ topRadius: -5, numberOfEdges: 2, twist: -90 }] };
  expect(unpackMacro(tooSmall, 'XZY').segments[0]).toMatchObject({ topRadius: 0.1, numberOfEdges: 3, twist: -90 });
  // These are refused instead of corrected: no segments, an empty list, a null segment, text for a
  // number, and an edge count far too large.
  for (const segments of [undefined, [], [null], [{ topRadius: 'wide' }], [{ numberOfEdges: 1e9 }]]) {
    expect(() => unpackMacro({ segments }, 'XZY')).toThrow('Invalid macro format.');
  }
});
