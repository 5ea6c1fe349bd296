import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { IntersectionPlane } from '../../../kernel/geometry/intersectionPlane';
import { Mesh } from '../../../kernel/geometry/mesh';
import { makeGeometry, solidOf } from '../../../tests/kernel/meshes';
import { asOneMesh, cubeSolid, welded } from '../../../tests/kernel/solids';
import { cutSolid } from './solidCuts';

test('a cut whose outline touches itself is closed whole', async () => {
  const cubes = [cubeSolid(), cubeSolid(200), cubeSolid(100, 100), cubeSolid(200, 200)];
  const { positions, triangles } = welded(asOneMesh(...cubes));
  const faces = Array.from(triangles, (id, corner) => (corner % 3 === 2 ? [id, -1] : [id]));
  const solid = new Mesh(await makeGeometry([...positions], faces.flat()));
  const plane = new IntersectionPlane(false).setFromPointAndNormal(new Vector3(0, 0, 50), new Vector3(0, 0, 1));
  const pieces = await cutSolid(solid, [plane], true, true);
  expect(pieces.map(({ content }) => Math.round(solidOf(content.geometry).volume))).toEqual([2e6, 2e6]);
});
