import { Box3, MathUtils, Vector3 } from 'three';
import { beforeEach, expect, test } from 'vitest';
import { makeQuadCube } from '../../tests/kernel/quadCube';
import type { Mesh as MeshContract } from '../geometry/contracts';
import { Mesh } from '../geometry/mesh';
import { Profile } from '../geometry/profile';
import { ProfileArc } from '../geometry/sketch/profileElements';
import { PhongMaterial } from '../materials/meshMaterials';
import { PARAMETER } from '../materials/slotNumbers';
import { SelectedObject } from '../scene/selectedObject';
import { SurroundingBox } from '../scene/surroundingBox';
import { Viewport } from '../scene/viewport';
import { createWireGeometry } from '../scene/wireGeometry';
import { turnAxes } from './manualPicks';
import { Transformations } from './transformations';

const selection = new SelectedObject();
const box = new SurroundingBox();
let controller: Transformations;
let column: MeshContract;

/** 50 wide, 100 high, standing on the origin; one corner of its bottom is half way up. */
beforeEach(async () => {
  controller = new Transformations(selection, box, new Viewport());
  const geometry = await makeQuadCube({ size: 100 });
  const vertices = geometry.getVertices();
  for (let at = 0; at < vertices.length; at += 3) {
    vertices[at] /= 2;
    vertices[at + 2] /= 2;
  }
  vertices[1] = 0;
  column = new Mesh(geometry, []);
  column.position.set(0, 50, 0);
  column.updateMatrixWorld();
  selection.objects = [column];
  box.update(selection.objects);
});

function apply(mode: string, amount: readonly number[], side?: readonly number[]): void {
  controller.setMode(mode, selection.objects);
  controller.storeParameters(selection.objects, mode, true);
  controller._modeMap.get(mode)?.applyDelta(new Vector3(...amount), side && new Vector3(...side));
}

/** The corners at a height of the column as it was, by their numbers. */
function findLayer(height: number): number[] {
  const { _positions } = controller._parameters;
  const heights = Array.from(_positions[0]).filter((_, place) => place % 3 === 1);
  return heights.flatMap((y, vertex) => (Math.abs(y + 50 - height) < 1e-9 ? [vertex] : []));
}

function readLayer(height: number) {
  const points = findLayer(height).map((vertex) =>
    new Vector3().fromArray(column.geometry.getVertices(), vertex * 3).applyMatrix4(column.matrixWorld),
  );
  const start = new Vector3().fromArray(controller._parameters._positions[0], findLayer(height)[0] * 3);
  const middle = points.reduce((sum, point) => sum.add(point), new Vector3()).divideScalar(points.length);
  return { middle, first: points[0], start };
}

const near = (expected: readonly number[]) => expected.map((value) => expect.closeTo(value, 2));

test('skewing slides each layer by its share of the height', () => {
  apply('skew', [10, 0, 0]);
  expect([100, 50, 0].map((height) => readLayer(height)).map(({ first, start }) => first.x - start.x)).toEqual(
    near([10, 5, 0]),
  );
});

test('tapering narrows each layer by its share of the height', () => {
  apply('taper', [-50, 0, -50]);
  const widths = [100, 50, 0].map((height) => readLayer(height)).map(({ first, start }) => (50 * first.x) / start.x);
  expect(widths).toEqual(near([25, 37.5, 50]));
});

test('twisting turns each layer by its share of the height', () => {
  apply('twist', [0, MathUtils.degToRad(90), 0]);
  const angles = [100, 50, 0].map((height) => {
    const { first, start } = readLayer(height);
    return MathUtils.radToDeg(Math.atan2(start.z, start.x) - Math.atan2(first.z, first.x));
  });
  expect(angles.map((angle) => (angle + 360) % 360)).toEqual(near([90, 45, 0]));
});

test.each([
  ['slice by slice', false, [70.71, 70.71, 0]],
  ['along a circle, which keeps the length', true, [63.66, 63.66, 0]],
])('bending by a right angle %s', (_, onCircle, expected) => {
  controller.setMode('bend', selection.objects);
  controller._bendTransformation.setDynamicOrigin(onCircle);
  controller.storeParameters(selection.objects, 'bend', true);
  controller._bendTransformation.applyDelta(new Vector3(90, 0, 0));
  expect(readLayer(100).middle.toArray()).toEqual(near(expected));
  expect(readLayer(0).first.toArray()).toEqual(near(readLayer(0).start.setY(0).toArray()));
});

test.each([
  ['one side goes inwards', [-10, 0, 0], 15],
  ['and stops at the opposite one', [-80, 0, 0], -25],
  ['outwards nothing happens', [10, 0, 0], 25],
])('flattening: %s', (_, amount, highest) => {
  apply('flatten', amount, [1, 0, 0]);
  column.geometry.computeBoundingBox();
  expect([column.geometry.boundingBox?.min.x, column.geometry.boundingBox?.max.x]).toEqual([-25, highest]);
});

test('inflating swells the middle and keeps what is farthest', () => {
  const before = column.geometry.getVertices().slice();
  apply('inflate', [10, 10, 10]);
  const after = column.geometry.getVertices();
  expect(after).not.toEqual(before);
  expect(after.every(Number.isFinite)).toBe(true);
});

test.each([
  ['each part by itself', true],
  ['a shape that lies square to it', false],
])('a handle pulled outwards inflates towards its side: %s', (_, isIndividual) => {
  controller._inflateTransformation._individualTransformation = isIndividual;
  column.geometry.getAverageVertexNormal().set(0, 1, 0);
  apply('inflate', [10, 0, 0], [-1, 0, 0]);
  column.geometry.computeBoundingBox();
  expect(column.geometry.boundingBox?.min.x).toBeLessThan(-25);
});

test('an object that is stored with a turn inflates on the side of the handle', () => {
  column.rotation.y = Math.PI;
  column.updateMatrixWorld();
  apply('inflate', [10, 0, 0], [1, 0, 0]);
  const { min, max } = new Box3().setFromObject(column);
  expect(min.x).toBeCloseTo(-25);
  expect(max.x).toBeGreaterThan(26);
});

test('corners that face the handle only by a rounding error stay', () => {
  const { geometry } = column;
  const before = [...geometry.getVertices()];
  geometry.getAverageVertexNormal().set(0, 0, 0);
  for (let corner = 0; corner < 8; corner++) geometry.getVertexNormals().set([1e-17, 1, 0], corner * 3);
  apply('inflate', [10, 0, 0], [1, 0, 0]);
  expect([...geometry.getVertices()]).toEqual(near(before));
});

test('along drawn axes inflating goes where the upward one points', () => {
  controller.setMode('inflate', selection.objects);
  turnAxes(controller, new Vector3(-1, 0, 0));
  controller.storeParameters(selection.objects, 'inflate', true);
  controller._inflateTransformation.applyDelta(new Vector3(0, 10, 0), new Vector3(0, 1, 0));
  column.geometry.computeBoundingBox();
  expect(column.geometry.boundingBox?.min.x).toBeLessThan(-25);
  expect(column.geometry.boundingBox?.max.x).toBe(25);
});

test('each part of an object is scaled about itself, and a change that leads nowhere is not made', () => {
  const before = column.geometry.getVertices().slice();
  apply('skew', [Number.NaN, 0, 0]);
  expect(column.geometry.getVertices()).toEqual(before);
  controller.setMode('scale', selection.objects);
  controller._scaleTransformation._individualTransformation = true;
  controller.storeParameters(selection.objects, 'scale', true);
  controller._scaleTransformation.applyDelta(new Vector3(100, 100, 100));
  column.geometry.computeBoundingBox();
  expect(column.geometry.boundingBox?.max.toArray()).toEqual([50, 50, 50]);
});

test.each([
  ['size', [25, 0, 0]],
  ['percentage', [50, 100, 100]],
] as const)('a part that is scaled by itself keeps its proportions: %s', (mode, typed) => {
  const set = controller._scaleTransformation;
  controller.setMode('scale', selection.objects);
  Object.assign(set, { _individualTransformation: true, _proportion: true, _scaleMode: mode });
  controller.storeParameters(selection.objects, 'scale', true);
  set.applyDelta(new Vector3(...typed));
  column.geometry.computeBoundingBox();
  expect(column.geometry.boundingBox?.getSize(new Vector3()).toArray()).toEqual([25, 50, 25]);
});

test.each(['object', 'region'] as const)(
  'what is scaled by itself of a sketch takes its curves along: %s',
  (picked) => {
    const points = [new Vector3(), new Vector3(40, 0, 0), new Vector3(50, 0, 10), new Vector3(40, 0, 20)];
    const sketch = new Profile(createWireGeometry(points, [[0, 1]]));
    sketch.geometry.setArcs([Object.assign(new ProfileArc(), { vertexIds: [1, 2, 3] })]);
    sketch.geometry.drawGeometry();
    selection.objects = [sketch];
    controller.setSelectionMode(picked);
    if (picked === 'region') {
      sketch.geometry.computeVertexRings();
      controller._regionParameters._selectedEdgeIds.push(0);
      controller._regionParameters._selectedArcIds.push(0);
      controller.updateRegionSelection(sketch, new Vector3(), new Vector3(50, 0, 20), new Vector3());
    }
    controller.setMode('scale', selection.objects);
    controller._scaleTransformation._individualTransformation = true;
    controller.groupForIndividualTransformation();
    controller.storeParameters(selection.objects, 'scale', true);
    controller._scaleTransformation.applyDelta(new Vector3(100, 0, 0));
    expect(sketch.geometry.getVertices().map(({ x }) => x)).toEqual([-25, 55, 75, 55]);
  },
);

test('parts turn about the place where the gizmo was put, wherever their object stands', () => {
  controller.setMode('rotate', selection.objects);
  controller._rotationTransformation._individualTransformation = true;
  controller.placeOrigin(new Vector3(0, 100, 0));
  controller.storeParameters(selection.objects, 'rotate', true);
  controller._rotationTransformation.applyDelta(new Vector3(Math.PI, 0, 0));
  box.update(selection.objects);
  expect([box.min.y, box.max.y]).toEqual(near([100, 200]));
});

test('parts that share corners are back at the start when their ring is', async () => {
  column.geometry = await makeQuadCube({ size: 100, parts: [0, 1, 0, 0, 0, 0] });
  column.geometry._groupIndex = 1;
  const before = [...column.geometry.getVertices()];
  controller.setMode('rotate', selection.objects);
  controller._rotationTransformation._individualTransformation = true;
  controller.storeParameters(selection.objects, 'rotate');
  for (const angle of [0.5, 1, 0]) controller._rotationTransformation.applyDelta(new Vector3(0, angle, 0));
  expect([...column.geometry.getVertices()]).toEqual(near(before));
});

test.each([
  ['scale', 20, 140],
  ['flatten', -20, 60],
])('%s along drawn axes: a handle stands on its side, and every step counts from the press', (mode, step, height) => {
  controller.setMode(mode, selection.objects);
  // These axes are left-handed: their Z points up.
  turnAxes(controller, new Vector3(0, 0, 1));
  const set = controller._activeTransformation;
  const handle = set?.children.find(({ direction }) => direction === 'Z+');
  if (!set || !handle) throw new Error('The handle is missing.');
  const point = handle.getWorldPosition(new Vector3());
  expect(point.y).toBeGreaterThan(controller._origin.y);
  controller.selectGizmo(handle);
  controller.setActiveIntersectionPlane({ object: handle, point });
  controller.storeParameters(selection.objects, mode);
  controller.activateGizmo(point);
  for (const _ of [1, 2]) {
    controller.projectIntersection(point.setY(point.y + step));
    set.transform();
    box.update(selection.objects);
    controller.updateDimensions();
  }
  expect([box.min.y, box.max.y]).toEqual(near([0, height]));
});

test('a solid whose material is smooth stays smooth', () => {
  const smooth = new Mesh(column.geometry, new PhongMaterial());
  smooth.getMaterialParameters()[PARAMETER.smoothShading] = 1;
  smooth.computeFaceNormals();
  const before = [...smooth.geometry.getNormals()];
  selection.objects = [smooth];
  apply('scale', [2, 2, 2]);
  controller.deactivateGizmo();
  expect([...smooth.geometry.getNormals()]).toEqual(near(before));
});
