import { describe, expect, test } from 'vitest';
import { checkSolid } from '../base/solidCheck';
import type { Geometry } from '../geometry/geometry';
import { BoxGeometry, PlaneGeometry } from './boxAndPlane';
import { CapsuleGeometry } from './capsule';
import { ConeGeometry, CylinderGeometry } from './coneAndCylinder';
import { LshapeGeometry, StarGeometry } from './prisms';
import { SphereGeometry } from './sphere';
import { TorusGeometry } from './torus';

const TURN = 2 * Math.PI;
const HALF = Math.PI;

/** Faces that a picture colours evenly: their corners lie on one place of it. */
function listFlatColoured(geometry: Geometry): number[] {
  const uvs = geometry.getFaceUVs() ?? [];
  const hasExtent = (face: number) => [2, 4].some((at) => uvs[face * 8 + at] !== uvs[face * 8]);
  return Array.from({ length: geometry.getFaceAmount() }, (_, face) => face).filter((face) => !hasExtent(face));
}

describe('every shape is closed and looks outward', () => {
  test.each([
    ['box', () => new BoxGeometry(100, 100, 100), 8, 6, 1_000_000],
    ['box in pieces', () => new BoxGeometry(100, 50, 20, 2.7, 2, 0), 18, 16, 100_000],
    ['sphere', () => new SphereGeometry(50, 32, 16), 482, 512, 515_243],
    ['half a sphere', () => new SphereGeometry(50, 32, 16, HALF, true), 512, 544, 258_868],
    ['sphere of two bands', () => new SphereGeometry(50, 4, 2, HALF, true), 8, 12, 117_851],
    ['torus', () => new TorusGeometry(50, 20, 24, 8), 192, 192, 351_384],
    ['half a torus', () => new TorusGeometry(50, 20, 24, 8, HALF, true, true), 202, 208, 177_208],
    ['cylinder', () => new CylinderGeometry(50, 50, 100, 24, 1), 50, 72, 776_457],
    ['piece of a cut cone', () => new CylinderGeometry(20, 50, 100, 12, 3, HALF, false, true), 56, 66, 201_879],
    ['cone', () => new ConeGeometry(50, 100, 24, 1), 26, 48, 258_819],
    ['piece of a cone', () => new ConeGeometry(50, 100, 12, 4, HALF, false, true), 57, 68, 129_410],
    ['capsule', () => new CapsuleGeometry(25, 25, 100, 32, 16), 482, 512, 161_855],
    ['half a capsule', () => new CapsuleGeometry(25, 15, 100, 8, 5, HALF, true), 42, 50, 50_318],
    ['L-shape', () => new LshapeGeometry(100, 100, 100, 100, 100), 12, 10, 3_000_000],
    ['L-shape in pieces', () => new LshapeGeometry(40, 60, 20, 80, 10, 2, 3, 2, 2), 50, 48, 48_000],
    ['star', () => new StarGeometry(100, 60, 50, 10), 22, 30, 881_678],
  ])('%s', async (_, make, vertices, faces, volume) => {
    const geometry = await make();
    expect(checkSolid(geometry.getVertices(), geometry.getFaces())).toMatchObject({
      vertices,
      faces,
      closed: true,
      outward: true,
      volume: expect.closeTo(volume, -1),
    });
    if (!geometry.areFaceUVsUsed()) geometry.computeUVs(null, 'Box UV');
    expect(listFlatColoured(geometry)).toEqual([]);
  });
});

test('corners, sides and pictures of a box lie where the rest of the program expects them', async () => {
  const box = await new BoxGeometry(100, 100, 100);
  expect(box).toBeInstanceOf(BoxGeometry);
  expect(Array.from(box.getVertices().slice(0, 12))).toEqual([50, 50, 50, 50, 50, -50, 50, -50, 50, 50, -50, -50]);
  const faces = [0, 2, 3, 1, 4, 6, 7, 5, 4, 5, 0, 1, 7, 6, 3, 2, 5, 7, 2, 0, 1, 3, 6, 4];
  expect(Array.from(box.getFaces())).toEqual(faces);
  expect(Array.from(box.getFaceUVs()?.slice(0, 8) ?? [])).toEqual([0, 1, 0, 0, 1, 0, 1, 1]);
  expect([box.getPolygonAmount(), box.groups.length, box.getPositions().length]).toEqual([6, 1, 108]);
});

test('a plane turned about x looks down', async () => {
  const plane = await new PlaneGeometry(200, 100, 1, 1, 9, 9, 9, 90);
  expect(Array.from(plane.getVertices())).toEqual([-100, 0, 50, 100, 0, 50, -100, 0, -50, 100, 0, -50]);
  expect(Array.from(plane.getFaceNormals())).toEqual([0, -1, 0].map((value) => expect.closeTo(value)));
});

test('caps are one region each; the closed side of a cone stays white', async () => {
  const cylinder = await new CylinderGeometry(50, 50, 100, 24, 1, TURN);
  expect(cylinder.getPolygonAmount()).toBe(26);
  expect(Array.from(cylinder.getPolygonFaceStartCount().slice(-4))).toEqual([24, 24, 48, 24]);
  const torus = await new TorusGeometry(50, 20, 24, 8, HALF, true, true);
  expect(torus.getPolygonAmount()).toBe(194);
  const listed = torus.getPolygonVertexIds();
  expect([...listed.slice(0, 4)]).toEqual([...torus.getFaces().slice(0, 4)]);
  expect([...listed.slice(192 * 4, 192 * 4 + 3)]).toEqual([200, 0, 25]);
  const colors = (await new ConeGeometry(50, 100, 24, 1)).getColors();
  expect([colors[0] < 1, colors[24 * 9], colors.length]).toEqual([true, 1, 48 * 9]);
});
