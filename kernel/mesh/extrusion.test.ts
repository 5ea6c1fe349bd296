import { Vector3 } from 'three';
import { describe, expect, test } from 'vitest';
import { makeQuadCube, prepareGeometry } from '../../tests/kernel/quadCube';
import { checkSolid } from '../base/solidCheck';
import { Geometry } from '../geometry/geometry';
import { IntersectionPlane } from '../geometry/intersectionPlane';
import { polygonsAndGroupsOf } from '../geometry/layout';
import { processContourHoleRelations } from '../profile/contourRelations';
import { rectangle2 } from '../profile/pathShapes';
import type { PathSet } from '../profile/paths';
import { extrudePlanePaths, extrudeSurfaceFromPlanePaths } from './pathExtrusion';
import { extrudeWholeMeshManifold, type ThickMesh } from './thickness';

const solid = (geometry: Geometry) => checkSolid(geometry.getVertices(), geometry.getFaces());

async function makePlate(): Promise<Geometry> {
  const plate = new Geometry();
  plate.setVertices(Float64Array.of(0, 0, 0, 10, 0, 0, 10, 10, 0, 0, 10, 0));
  plate.setFaces(Int32Array.of(0, 1, 2, 3));
  plate.setFaceUVs(Float32Array.of(0, 0, 1, 0, 1, 1, 0, 1));
  plate.setFaceUVsUsed(true);
  return prepareGeometry(plate);
}

describe('thickness', () => {
  test.each([
    ['up', { thickness: 1 }, 100],
    ['down', { thickness: -1 }, 100],
    ['both ways', { thickness: 1, useMirroredThickness: true }, 200],
    ['along vertex normals', { thickness: 1, useVertexNormals: true }, 100],
  ])('a plate becomes a closed slab: %s', async (_, settings, volume) => {
    const { geo } = (await extrudeWholeMeshManifold(await makePlate(), {
      ...settings,
      addConnections: true,
    })) as ThickMesh;
    expect(solid(geo)).toMatchObject({ vertices: 8, faces: 6, closed: true, outward: true, volume });
    // Corner and texture stay together when a face is turned round.
    const uvs = geo.getFaceUVs() ?? [];
    for (const face of [0, 1]) {
      for (let corner = 0; corner < 4; corner++) {
        const vertex = geo.getFaces()[face * 4 + corner];
        expect(uvs[face * 8 + corner * 2]).toBe(geo.getVertices()[vertex * 3] / 10);
      }
    }
  });

  test('a cube becomes a shell; nothing to do is 1, aborted is 0', async () => {
    const cube = await makeQuadCube();
    const { geo, hasDuplicatedVertices } = (await extrudeWholeMeshManifold(cube, {
      thickness: 1,
      addConnections: true,
    })) as ThickMesh;
    expect(solid(geo)).toMatchObject({ vertices: 16, faces: 12, closed: true, volume: 728 });
    expect([hasDuplicatedVertices, geo.groups.length]).toEqual([false, 1]);
    expect(await extrudeWholeMeshManifold(cube, { thickness: 0 })).toBe(1);
    expect(await extrudeWholeMeshManifold(cube, { thickness: 1 }, { aborting: true })).toBe(0);
  });
});

describe('outlines on a plane', () => {
  const square = (from: number, to: number) => [...rectangle2({ x: from, y: from }, { x: to, y: to })][0];
  const reversed = (path: PathSet[number]) => [...path].reverse();
  const normals = [new Vector3(0, 1, 0), new Vector3(0, 0, -1), new Vector3(1, 2, -3).normalize()];

  test.each([
    ['both run alike', [square(0, 30), square(10, 20)]],
    ['the hole runs backward', [square(0, 30), reversed(square(10, 20))]],
    ['the outline runs backward', [reversed(square(0, 30)), square(10, 20)]],
  ])('a square with a hole becomes a closed prism: %s', (_, paths) => {
    const relations = processContourHoleRelations(paths);
    for (const normal of normals) {
      const plane = new IntersectionPlane(false).setFromPointAndNormal(new Vector3(5, 6, 7), normal);
      for (const distance of [10, -10]) {
        const prism = solid(extrudePlanePaths(paths, relations, plane, distance));
        expect(prism).toMatchObject({ vertices: 16, faces: 24, closed: true, outward: true });
        expect(prism.volume).toBeCloseTo(8000, 2);
      }
      const surface = extrudeSurfaceFromPlanePaths(paths, relations, plane);
      const [a, b, c] = surface.getFaces();
      const at = (vertex: number) => new Vector3().fromArray(surface.getVertices(), vertex * 3);
      const looksTo = at(b)
        .sub(at(a))
        .cross(at(c).sub(at(a)))
        .normalize();
      expect(looksTo.dot(normal)).toBeCloseTo(1, 6);
    }
  });

  test('one cap alone leaves the other side open', () => {
    const plane = new IntersectionPlane(false).setFromPointAndNormal(new Vector3(), new Vector3(0, 1, 0));
    const paths = [square(0, 10)];
    const open = extrudePlanePaths(paths, processContourHoleRelations(paths), plane, 10, { bottom: true });
    expect([open.getFaceAmount(), solid(open).closed]).toEqual([6, false]);
    expect(Array.from(polygonsAndGroupsOf(open))).toEqual([0, 0, 1, 0, 2, 0, 3, 0, 4, 0, 4, 0]);
  });
});
