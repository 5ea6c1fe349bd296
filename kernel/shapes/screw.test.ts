/*
 * Checks the screw and nut as solids: closed, facing outwards, of known volume, and able to turn
 * on each other. The meshes come from makeScrew and makeNut, and in the last test from the
 * ScrewGeometry constructor.
 */
import { Matrix4 } from 'three';
import { expect, test } from 'vitest';
import { solidOf } from '../../tests/kernel/meshes';
import { measureOverlap } from '../../tests/kernel/solids';
import '../threekv';
import { findThreadFault, makeNut, makeScrew, type ScrewSizes } from './screw';

const SIZES: ScrewSizes = {
  radius: 60,
  pitch: 20,
  segments: 32,
  rotations: 6,
  topOffset: 0,
  tipScale: 1,
  tipSegments: 16,
  threadScale: 1,
  outsideEdges: 6,
};

test('the default screw and nut are closed, and as large as they should be', async () => {
  const [screw, nut] = [solidOf(await makeScrew(SIZES)), solidOf(await makeNut(SIZES))];
  // 193 profiles of 4 points, two core rings of 32 and two centres make 838; the nut has 12 prism
  // corners in place of the centres, hence 848.
  expect(screw).toMatchObject({ vertices: 838, closed: true, outward: true });
  expect(nut).toMatchObject({ vertices: 848, closed: true, outward: true });
  expect(Math.round(screw.volume)).toBe(1_331_036);
  expect(Math.round(nut.volume)).toBe(1_699_291);
});

// Edge counts below, equal to and above the 32 segments try the ring filling; two rotations leave
// no middle turn, and the offset makes a pointed top.
test.each<Partial<ScrewSizes>>([
  { outsideEdges: 3 },
  { outsideEdges: 32 },
  { outsideEdges: 50 },
  { rotations: 2, tipScale: 0.1, topOffset: 12 },
  { radius: 4, pitch: 1.25 },
])('both stay closed: %j', async (changed) => {
  const sizes = { ...SIZES, ...changed };
  for (const make of [makeScrew, makeNut])
    expect(solidOf(await make(sizes))).toMatchObject({ closed: true, outward: true });
});

test('a thread that leaves no core, or no wall, is refused', () => {
  expect(findThreadFault(SIZES, false)).toBeUndefined();
  expect(findThreadFault(SIZES, true)).toBeUndefined();
  // At pitch 20 the thread is about 7.04 deep, more than this radius.
  expect(findThreadFault({ ...SIZES, radius: 5 }, false)).toBe('noCore');
  expect(findThreadFault({ ...SIZES, radius: 5 }, true)).toBe('noWall');
});

test.each<Partial<ScrewSizes>>([
  {},
  { tipScale: 0.1 },
  { outsideEdges: 5 },
  { radius: 4, pitch: 1.25 },
  { radius: 20, pitch: 2 },
])('the nut turns on the screw, and only so gets past the thread: %j', async (changed) => {
  const sizes = { ...SIZES, ...changed };
  const [screw, nut] = [await makeScrew(sizes), await makeNut(sizes)];
  // Raising by one pitch per turn follows the thread; a separate second value breaks that tie.
  const overlapAt = (turns: number, raised = turns) =>
    measureOverlap(
      screw,
      nut,
      new Matrix4().makeRotationY(turns * 2 * Math.PI).setPosition(0, raised * sizes.pitch, 0),
    );
  for (const turns of [-7, -4.6, -1.3, 0, 0.4, 2.75, 6.1]) expect(await overlapAt(turns)).toBeLessThan(0.01);
  // Half a pitch up without turning has to drive thread into thread, which proves that the
  // measurement notices a collision.
  expect(await overlapAt(0, 0.5)).toBeGreaterThan(1);
});

test.each([false, true])('by name it is there at once, and turned only once: nut %s', async (isNut) => {
  const turn = new Matrix4().makeRotationX(Math.PI / 2);
  const thread = new THREEkv.ScrewGeometry(60, 20, 32, 6, 0, 1, 16, 1, isNut, 6, 90);
  thread.computeBoundingBox();
  // Cloned so that the next measurement can't overwrite this one.
  const drawn = thread.boundingBox?.clone();
  thread.applyMatrixTopology(turn);
  thread.computeBoundingBox();
  // Turning the topology must leave the box of what is drawn where it was.
  expect(thread.boundingBox?.max.z).toBeCloseTo(drawn?.max.z ?? 0, 3);
  await thread.createPolygonStructure(true);
  const solid = solidOf(await thread.convertIntoBufferGeometry());
  expect(solid).toMatchObject({ closed: true, outward: true });
  expect(Math.round(solid.volume)).toBe(isNut ? 1_699_291 : 1_331_036);
});
