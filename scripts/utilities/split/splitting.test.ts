import { expect, test } from 'vitest';
import { Mesh } from '../../../kernel/geometry/mesh';
import { endsOfEdge, placeInScene } from '../../../kernel/geometry/meshElements';
import { makeCellCube } from '../../../tests/kernel/meshes';
import { fitPlane } from './splitting';

test.each([
  ['along x on the top', { y: 100, z: 50 }, 'z'],
  ['along z on the top', { y: 100, x: 50 }, 'x'],
  ['upright on the left', { x: 0, z: 50 }, 'z'],
  ['level on the left', { x: 0, y: 50 }, 'y'],
] as const)('a straight row of edges cuts into the surface that it lies on: %s', async (_, line, axis) => {
  const mesh = new Mesh(await makeCellCube(4));
  mesh.geometry.computeVertexNormals();
  const lies = (vertex: number) => {
    const place = placeInScene(mesh, vertex);
    return Object.entries(line).every(([name, value]) => Math.abs(place[name as 'x' | 'y' | 'z'] - value) < 1e-6);
  };
  const all = Array.from({ length: mesh.geometry.getEdgeAmount() }, (_, edge) => edge);
  const row = all.filter((edge) => endsOfEdge(mesh.geometry, edge).every(lies));
  expect(row.length).toBe(4);
  for (const edges of [row, row.slice(1, 2)]) expect(Math.abs(fitPlane(mesh, edges)._normal[axis])).toBeCloseTo(1);
});
