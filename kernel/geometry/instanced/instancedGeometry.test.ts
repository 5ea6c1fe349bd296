import { BoxGeometry, Color, Matrix4, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { makeBox, solidOf } from '../../../tests/kernel/meshes';
import type { Geometry } from '../geometry';
import { IndexedFace, IndexedShape } from './indexedShape';
import { Face, Vertex } from './instancedElements';
import { InstancedGeometry } from './instancedGeometry';

test('a preview of loose triangles becomes a box with six polygons, in its colour', async () => {
  const preview = new InstancedGeometry().convertFromThreeGeometry(new BoxGeometry(10, 10, 10).toNonIndexed());
  preview._color = new Color(1, 0, 0);
  const merge = preview.mergeVerticesAndPopulateFaces();
  await expect(preview.mergeVerticesAndPopulateFaces()).rejects.toThrow('call: 1');
  await merge;
  await preview.createPolygonStructure(true);
  const geometry = await preview.convertIntoBufferGeometry();
  expect(solidOf(geometry)).toMatchObject({ vertices: 8, faces: 12, closed: true, volume: 1000 });
  expect([geometry.getPolygonAmount(), geometry.groups.length]).toEqual([6, 1]);
  expect(Array.from(geometry.getColors().slice(0, 3))).toEqual([1, 0, 0]);
});

test('an indexed shape is welded on the way', async () => {
  const shape = new IndexedShape();
  const corners = [
    [0, 0, 0],
    [1, 0, 0],
    [1, 1, 0],
    [0, 0, 0.00001],
    [1, 1, 0],
    [0, 1, 0],
    [0, 1, 0.00002],
  ];
  shape.vertices = corners.map(([x, y, z]) => new Vector3(x, y, z));
  shape.faces = [new IndexedFace(0, 1, 2), new IndexedFace(3, 4, 5), new IndexedFace(0, 5, 6)];
  const preview = new InstancedGeometry().convertFromThreeGeometry(shape);
  expect([preview._vertices.length, preview._faces.length, preview._polygons.length]).toEqual([4, 2, 2]);
  expect(preview._vertices[0]._bufferIndexes).toEqual([0, 3]);
  preview.applyMatrixTopology(new Matrix4().makeTranslation(0.12345678, 0, 0));
  expect(preview.getAttribute('position').getX(3)).toBeCloseTo(0.123457, 7);
});

test('objects are drawn anew, quads as two triangles, and polygons keep together', async () => {
  const preview = new InstancedGeometry();
  preview._vertices = [
    [0, 0],
    [1, 0],
    [1, 1],
    [0, 1],
  ].map(([x, y]) => new Vertex(x, y, 0));
  preview._faces = [Object.assign(new Face(), { a: 0, b: 1, c: 2, d: 3 })];
  await preview.extractFromVerticesAndFaces();
  expect(Array.from(preview.getAttribute('uv').array)).toEqual([0, 0, 1, 0, 1, 1, 0, 0, 1, 1, 0, 1]);
  expect([preview._hasOnlyTriangles, preview._polygons.length, preview._faces[0]._bufferIndex2]).toEqual([false, 1, 1]);
  expect(preview.topologyClone(true)._faces[0]).toBe(preview._faces[0]);

  const { geometry } = await makeBox(10);
  const copy = new InstancedGeometry();
  copy.convertFromBufferGeometry(geometry as Geometry);
  expect(solidOf(await copy.convertIntoBufferGeometry())).toMatchObject({ faces: 6, closed: true, volume: 1000 });
});
