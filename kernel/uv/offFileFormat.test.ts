import { expect, test } from 'vitest';
import '../threekv';
import { makeQuadCube } from '../../tests/kernel/quadCube';
import { Mesh } from '../geometry/mesh';
import { OFFFileFormat } from './offFileFormat';

test('writes faces as numbered triangles, and seams by the new vertices', async () => {
  const mesh = new Mesh(await makeQuadCube());
  const lines = OFFFileFormat.convertMesh(mesh, [5], []).OFFFile.trim().split('\n');
  expect(lines).toHaveLength(8);
  expect([lines[0], lines[1], ...lines.slice(6)]).toEqual(['OFF', '4 2 4', '3 0 1 2', '3 2 3 0']);

  const whole = OFFFileFormat.convertMesh(mesh, [], []);
  expect(OFFFileFormat.convertMesh(mesh, [5, 4, 3, 2, 1, 0], []).OFFFile).toBe(whole.OFFFile);

  const edges = mesh.geometry.getEdges();
  const [first] = mesh.geometry.edgesFromFaces([5]);
  const elsewhere = Array.from({ length: 12 }, (_, edge) => edge).find(
    (edge) => !mesh.geometry.edgesFromFaces([5]).includes(edge),
  );
  const { OFFFile, selection } = OFFFileFormat.convertMesh(mesh, [5], [first, elsewhere ?? -1]);
  const [from, to] = selection.trim().split(' ').map(Number);
  const vertices = mesh.geometry.getVertices();
  const rowOf = (vertex: number) => [...vertices.subarray(vertex * 3, vertex * 3 + 3)].join(' ');
  const rows = OFFFile.split('\n').slice(2);
  expect([rows[from], rows[to]]).toEqual([rowOf(edges[first * 6]), rowOf(edges[first * 6 + 1])]);
});

test('reads the result of the unwrapper', () => {
  const { outputVertices, outputFaces } = OFFFileFormat.parseOutputResult(
    '2 1\n1 2 3 0.5 -1e-3\n4 5 6 7 8\n3 0 1 0 4\n',
  );
  expect([...outputVertices[0]]).toEqual([1, 2, 3, 0.5, -0.001]);
  expect([...outputFaces[0]]).toEqual([3, 0, 1, 0, 4]);
  expect(() => OFFFileFormat.parseOutputResult('2 1\n1 2 3')).toThrow('broken');
});

test('makes a sketch of a text, each edge once', () => {
  const geometry = OFFFileFormat.convertOFFFileToProfileGeometry(
    'OFF\n5 2 0\n1 2 3\n0 0 0\n0 1 0\n1 1 0\n2 2 0\n4 0 1 2 3\n3 4 2 1\n',
  );
  expect(geometry.getVertices()[0].toArray()).toEqual([100, 300, 200]);
  expect(geometry.getEdges().map(({ a, b }) => [a, b])).toEqual([
    [3, 0],
    [0, 1],
    [1, 2],
    [2, 3],
    [1, 4],
    [4, 2],
  ]);
  expect(() => OFFFileFormat.convertOFFFileToProfileGeometry('OFF\n3 1 0\n0 0 0\n')).toThrow();
});
