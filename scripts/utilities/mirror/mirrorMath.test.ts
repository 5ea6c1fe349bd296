import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import {
  findMirrorMatrix,
  MIRROR_DEFAULTS,
  type MirrorPicks,
  type MirrorSettings,
  offsetTo,
  offsetToCentre,
} from './mirrorMath';

const at = (x: number, y: number, z: number) => new Vector3(x, y, z);
const box = { min: at(-50, 0, -50), max: at(50, 100, 50) };
const place = at(0, 50, 0);
const none = { isSet: false, pointA: at(0, 0, 0), pointB: at(0, 0, 0) };
const noPicks: MirrorPicks = {
  pointData: { isSet: false, vertexId: -1, meshUUID: '', point: at(0, 0, 0) },
  edgeData: { ...none, edgeId: -1, meshUUID: '' },
  drawPlaneData: { ...none, pointC: at(0, 0, 0) },
};
const corner = { ...noPicks.pointData, isSet: true, point: at(50, 100, 50) };
const frontEdge = { ...noPicks.edgeData, isSet: true, pointA: at(-50, 100, 50), pointB: at(50, 100, 50) };
const rightSide = { isSet: true, pointA: at(50, 0, 0), pointB: at(50, 100, 0), pointC: at(50, 0, 50) };

test.each<[string, Partial<MirrorSettings>, Partial<MirrorPicks>, [number, number, number]]>([
  ['in its place', {}, {}, [0, 50, 0]],
  ['across the front', { createCopy: true }, {}, [0, 50, 100]],
  ['with a gap', { createCopy: true, offset: 10 }, {}, [0, 50, 120]],
  ['across a tilted plane', { createCopy: true, rotateX: -30 }, {}, [0, 100, 86.6025]],
  ['round an edge', { mirrorMode: 'line' }, { edgeData: frontEdge }, [0, 150, 100]],
  ['through a corner', { mirrorMode: 'point' }, { pointData: corner }, [100, 150, 100]],
  ['across picked points', { createCopy: true, direction: 'custom' }, { drawPlaneData: rightSide }, [100, 50, 0]],
])('a cube is mirrored %s', (_, settings, picks, expected) => {
  const matrix = findMirrorMatrix({ ...MIRROR_DEFAULTS, ...settings }, box, { ...noPicks, ...picks }, place);
  const found = matrix && place.clone().applyMatrix4(matrix).toArray();
  expect(found).toEqual(expected.map((value) => expect.closeTo(value, 3)));
});

test('the plane goes to a point, to the middle of the workspace, and not beyond that of the box', () => {
  const settings = { ...MIRROR_DEFAULTS, createCopy: true };
  expect(offsetTo(at(0, 0, 65), settings, box, noPicks)).toBe(15);
  expect(offsetTo(at(0, 0, -20), settings, box, noPicks)).toBe(-50);
  const tilted = { ...settings, rotateY: 20, offset: 5 };
  expect(offsetTo(at(0, 0, -40), tilted, box, noPicks)).toBe(-50);
  const offset = offsetTo(at(30, 20, 90), tilted, box, noPicks);
  const matrix = findMirrorMatrix({ ...tilted, offset }, box, noPicks, place);
  expect(
    matrix &&
      at(30, 20, 90)
        .applyMatrix4(matrix)
        .distanceTo(at(30, 20, 90)),
  ).toBeCloseTo(0);
  expect(offsetToCentre({ ...settings, direction: 'top' }, box, noPicks, 700)).toBe(250);
});
