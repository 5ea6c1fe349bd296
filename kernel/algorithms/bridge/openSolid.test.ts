import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { checkSolid } from '../../base/solidCheck';
import { completeTopology, rebuildFromTopology } from '../../geometry/drawn/completion';
import { Geometry } from '../../geometry/geometry';
import { Group } from '../../geometry/group';
import { Mesh } from '../../geometry/mesh';
import { createRegionParameters } from '../../gizmos/regionParameters';
import { faceLikeNeighbours, joinPartOfNeighbour } from './facing';
import { findSegments } from './loftSegment';
import { paintLikeRims } from './rimColors';

/** Outer walls and the flat frames above and below; a tunnel through the middle is missing. */
const OPEN_BLOCK = [0, 1, 2, 3].flatMap((at) => {
  const next = (at + 1) % 4;
  return [
    [at, at + 4, next + 4, next],
    [at + 4, at + 12, next + 12, next + 4],
    [at, next, next + 8, at + 8],
  ].flat();
});
const TUNNEL = [0, 1, 2, 3].flatMap((at) => [at + 8, ((at + 1) % 4) + 8, ((at + 1) % 4) + 12, at + 12]);
const ring = (half: number, y: number) => [-half, y, -half, half, y, -half, half, y, half, -half, y, half];

function merge(solid: readonly number[], bridge: readonly number[]): Geometry {
  const geometry = new Geometry();
  geometry.setVertices(Float64Array.from([...ring(3, 0), ...ring(3, 2), ...ring(1, 0), ...ring(1, 2)]));
  geometry.setFaces(Int32Array.from([...solid, ...bridge]));
  faceLikeNeighbours(geometry, solid.length / 4);
  return geometry;
}

test('a tunnel between the openings of a solid looks the way that closes it', () => {
  for (const tunnel of [TUNNEL, TUNNEL.toReversed()]) {
    const solid = merge(OPEN_BLOCK, tunnel);
    expect(checkSolid(solid.getVertices(), solid.getFaces())).toMatchObject({ closed: true, volume: 64 });
  }
});

test('a bridge on edges that the solid has closed stays as it is', () => {
  const closed = [...OPEN_BLOCK, ...TUNNEL];
  const bridge = [8, 9, 13, 12];
  expect([...merge(closed, bridge).getFaces().slice(-4)]).toEqual(bridge);
});

test('a bridge in a group is seen: it becomes faces of a part that is shown', () => {
  const solid = merge(OPEN_BLOCK, TUNNEL);
  const lastOfFirst = 5;
  solid.setFacePolygonsAndGroups(
    Uint32Array.from(
      Array.from({ length: solid.getFaceAmount() }, (_, face) => [face, Number(face > lastOfFirst)]).flat(),
    ),
  );
  const root = new Group();
  root.populateChildrenFromIndex(1);
  solid._groupObject = root;
  const joinedPart = () => {
    joinPartOfNeighbour(solid, OPEN_BLOCK.length / 4);
    return solid.getFacePolygonsAndGroups()?.at(-1);
  };
  expect(joinedPart()).toBe(0);
  root._children[0]._visible = false;
  expect(joinedPart()).toBe(1);
});

test('a solid of which nothing is picked offers its openings, and a closed one nothing', async () => {
  const lengths = async (faces: readonly number[]) => {
    const geometry = merge(faces, []);
    await rebuildFromTopology(geometry);
    await completeTopology(geometry);
    const segments = findSegments([new Mesh(geometry, [])], createRegionParameters());
    return segments.map(({ _vertices3D, _open }) => [_vertices3D.length, _open]);
  };
  expect(await lengths(OPEN_BLOCK)).toEqual([
    [4, false],
    [4, false],
  ]);
  expect(await lengths([...OPEN_BLOCK, ...TUNNEL.toReversed()])).toEqual([]);
});

test('a bridge of a painted solid has the colours of the openings, and half way the colour between them', () => {
  const solid = merge(OPEN_BLOCK, []);
  solid.setVertexColorsUsed(true);
  solid.setVertexColors(Float32Array.from(solid.getVertices(), (_, at) => solid.getVertices()[at - (at % 3) + 1] / 2));
  const bridge = new Geometry();
  const shift = new Vector3(10, 0, 0);
  const rings = [0, 1, 2].flatMap((y) => ring(1, y));
  bridge.setVertices(Float64Array.from(rings, (value, at) => value + shift.getComponent(at % 3)));
  paintLikeRims(bridge, { geometry: new Mesh(solid, []).geometry, position: shift });
  const shades = Array.from(bridge.getVertexColors() ?? [], (shade) => Math.round(shade * 100) / 100);
  expect(shades).toEqual([0, 0.5, 1].flatMap((shade) => new Array(12).fill(shade)));
});
