import { Color, Object3D, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { makeBox } from '../../../tests/kernel/meshes';
import { makeProfile, type Point, square } from '../../../tests/kernel/profiles';
import { Profile } from '../../geometry/profile';
import { highlightProfileEdge } from './segmentHighlight';
import { type SnapHit, snap, snapToVerticesUsingPlanes } from './snapping';

const makeMarker = () => ({ position: new Vector3(), visible: false, material: { color: new Color(0x123456) } });
const makeSketch = () => new Profile(makeProfile(square(100), [[0, 1]], [], [[1, 2, 3]]));

function snapHits(primary: SnapHit[], secondary: SnapHit[] = []) {
  const marker = makeMarker();
  const result = snap(null, (_, hits) => hits, { snapToVertexRatio: 0 }, primary, secondary, marker);
  return [result?.point.toArray(), result?.snappedToTopology, marker.visible && marker.material.color.getHex()];
}

test.each<[string, Point, Point, string, number]>([
  ['near a corner', [4, 110, 0], [0, 110, 0], 'vertex', 0x44ff44],
  ['beside an edge', [6, 110, 1], [6, 110, 0], 'edge', 0x4444ff],
  ['near the middle of an edge', [48, 110, 98], [50, 110, 100], 'vertex', 0x44ff44],
  ['6 from a long edge', [30, 110, 6], [30, 110, 6], 'none', 0],
  ['near the centre', [53, 110, 50], [50, 110, 50], 'vertex', 0x44ff44],
])('on the top of a lifted cube, %s', async (_, point, ...expected) => {
  const cube = await makeBox(100);
  cube.position.y = 10;
  cube.updateMatrixWorld();
  expect(snapHits([{ point: new Vector3(...point), object: cube, faceIndex: 3 }])).toEqual(expected);
});

test('on a sketch, on a plane and on nothing', () => {
  const object = makeSketch();
  const at = (x: number) => new Vector3(x, 0, 0);
  expect(snapHits([{ point: at(20), object, type: 'edge', edgeId: 0 }])).toEqual([[20, 0, 0], 'edge', 0x4444ff]);
  expect(snapHits([{ point: at(52), object, type: 'edge', edgeId: 0 }])[0]).toEqual([50, 0, 0]);
  expect(snapHits([{ point: at(100.2), object, type: 'arc', arcId: 0 }])).toEqual([[100, 0, 0], 'vertex', 0x44ff44]);
  expect(snapHits([], [{ point: at(1), object: new Object3D() }])).toEqual([[1, 0, 0], 'none', 0]);
  expect(snapHits([])).toEqual([undefined, undefined, false]);
});

test('an undone highlight leaves the colours as they were', () => {
  const sketch = makeSketch();
  const before = sketch.geometry.getColors().slice();
  expect(highlightProfileEdge(sketch, -1, -1, -1, -1)).toBeUndefined();
  const undo = highlightProfileEdge(sketch, 0, null, [0], 0);
  expect(new Color().fromArray(sketch.geometry.getColors(), 9).getHex()).toBe(0xf9dd39);
  undo?.();
  expect(sketch.geometry.getColors()).toEqual(before);
});

test.each([
  [95.1, 100],
  [95, 95],
  [103, 103],
])('a point at %d along a line comes level with a vertex at %d', async (x, snapped) => {
  const point = new Vector3(x, 200, 0);
  const { snappedVertexId } = snapToVerticesUsingPlanes([await makeBox(100)], new Vector3(0, 200, 0), point);
  expect([point.x, snappedVertexId >= 0]).toEqual([snapped, x !== snapped]);
});
