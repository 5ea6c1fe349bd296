import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { makeBox, prepare } from '../../../tests/kernel/meshes';
import { makeProfile, type Point } from '../../../tests/kernel/profiles';
import { checkSolid } from '../../base/solidCheck';
import type { Geometry } from '../../geometry/contracts';
import { IntersectionPlane } from '../../geometry/intersectionPlane';
import { createPathFromEdgeMap, type PathGroup, triangulate, triangulateProfile } from './gridTriangulation';

const at = (x: number, y: number, z = 0) => new Vector3(x, y, z);
const running = { aborting: false };

function groupOf(loops: number[][], isCoplanar = true, normal = at(0, 0, 1), center = at(0, 0)): PathGroup {
  const plane = new IntersectionPlane(false).setFromPointAndNormal(center, normal);
  return { paths: loops.map((ids) => ({ ids, closed: true })), plane, isCoplanar };
}

const rectangle = (x: number, y: number, width: number, height: number, z = 0): Point[] => [
  [x, y, z],
  [x + width, y, z],
  [x + width, y + height, z],
  [x, y + height, z],
];

function measure(geometry: Geometry): { quads: number; triangles: number; area: number; facesUp: boolean } {
  const [faces, vertices] = [geometry.getFaces(), geometry.getVertices()];
  const corner = (id: number) => new Vector3().fromArray(vertices, id * 3);
  const result = { quads: 0, triangles: 0, area: 0, facesUp: true };
  for (let face = 0; face < faces.length; face += 4) {
    const isQuad = faces[face + 3] >= 0;
    result[isQuad ? 'quads' : 'triangles']++;
    const [a, b, c] = [corner(faces[face]), corner(faces[face + 1]), corner(faces[face + 2])];
    const normal = b.sub(a).cross(c.clone().sub(a));
    if (isQuad) normal.add(c.sub(a).cross(corner(faces[face + 3]).sub(a)));
    result.area += normal.length() / 2;
    result.facesUp &&= normal.z > 0;
  }
  return result;
}

async function fill(points: Point[], loops: number[][], size: number, degrees = 0, skipHoles = false) {
  const profile = makeProfile(points, []);
  const geometry = await triangulateProfile(running, profile, [groupOf(loops)], size, size, degrees, skipHoles);
  if (!geometry) throw new Error('cancelled');
  return { geometry, ...measure(geometry) };
}

const LOOP = [0, 1, 2, 3];

test('a rectangle of 30 by 20 in cells: whole ones, cut ones, and turned ones', async () => {
  const points = rectangle(0, 0, 30, 20);
  const even = await fill(points, [LOOP], 10);
  expect(even).toMatchObject({ quads: 6, triangles: 0, area: 600, facesUp: true });
  expect([even.geometry.getVertexAmount(), even.geometry.getPolygonAmount()]).toEqual([12, 1]);
  expect(await fill(points, [LOOP], 7)).toMatchObject({ quads: 15, triangles: 0, facesUp: true });
  for (const [size, degrees] of [
    [5, 45],
    [3.7, 20],
    [50, 0],
    [1.3, 111],
  ]) {
    const turned = await fill(points, [LOOP], size, degrees);
    expect([turned.area.toFixed(3), turned.facesUp]).toEqual(['600.000', true]);
  }
});

test.each([
  [7, 0],
  [4, 30],
  [45, 10],
])('a square with a square hole in cells of %d, turned by %d', async (size, degrees) => {
  const points = [...rectangle(0, 0, 30, 30), ...rectangle(10, 10, 10, 10)];
  const both = await fill(points, [LOOP, [4, 5, 6, 7]], size, degrees);
  expect([both.area.toFixed(3), both.geometry.getPolygonAmount()]).toEqual(['900.000', 2]);
  const ring = await fill(points, [LOOP, [4, 5, 6, 7]], size, degrees, true);
  expect([ring.area.toFixed(3), ring.geometry.getPolygonAmount()]).toEqual(['800.000', 1]);
});

test('regions that share a side are filled each, and the outline around both is none', async () => {
  const points = [...rectangle(0, 0, 10, 10), [20, 0, 0], [20, 10, 0]] satisfies Point[];
  const loops = [LOOP, [1, 4, 5, 2], [0, 1, 4, 5, 2, 3]];
  const both = await fill(points, loops, 4);
  expect([both.area.toFixed(3), both.geometry.getPolygonAmount()]).toEqual(['200.000', 2]);
});

test('a region whose corner lies on a grid point is whole, also beside one that was filled before', async () => {
  const corners = [153.5, 49.3, 200, 40, 147.8, 74.8, 80, 120, 140, 60, 100, 60];
  const points = [0, 2, 4, 6, 8, 10].map((at): Point => [corners[at], corners[at + 1], 0]);
  const both = await fill(
    points,
    [
      [0, 1, 2],
      [2, 3, 4, 5, 0],
    ],
    10,
  );
  expect(both.area).toBeCloseTo(1600);
});

test('round holes that share a side on a grid line, the region is covered once', async () => {
  const corners = [20, 20, 20, 30, 25, 27, 5, 25, 5, 35, 35, 15, 35, 25];
  const points = [0, 2, 4, 6, 8, 10, 12].map((at): Point => [corners[at], corners[at + 1], 0]);
  const holes = [
    [4, 5, 8, 7],
    [4, 6, 5],
    [4, 9, 10, 6],
  ];
  expect((await fill([...rectangle(0, 0, 60, 60), ...points], [LOOP, ...holes], 20)).area).toBeCloseTo(3600);
});

test.each([
  ['crosses a line of the grid at a flat angle beside a corner', [5, 9.995, 35, 10.02, 20, 18], 119.9],
  ['leaves a notch whose tip nearly lies on a grid point', [9.98, 19.991, 40, 30, 0, 40, 0, 0, 40, 19.991], 850],
])('an outline is filled whole that %s', async (_, corners, area) => {
  const points = corners.flatMap((x, at): Point[] => (at % 2 ? [] : [[x, corners[at + 1], 0]]));
  const loop = [...points.keys()];
  expect((await fill([...points, [0, 0, 0]], [loop], 10)).area).toBeCloseTo(area, 0);
});

test.each([1, 2, 3, 4])('any star is filled without gaps between the cells: seed %i', async (seed) => {
  let state = seed;
  const random = () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return state / 2 ** 32;
  };
  const corners = 8 + Math.floor(random() * 30);
  const points = Array.from({ length: corners }, (_, corner): Point => {
    const angle = ((corner + random() / 2) * 2 * Math.PI) / corners;
    const radius = 8 + random() * 12;
    return [radius * Math.cos(angle), radius * Math.sin(angle), 0];
  });
  const sides = points.map(([x, y], corner) => {
    const [nextX, nextY] = points[(corner + 1) % corners];
    return (x * nextY - y * nextX) / 2;
  });
  const { geometry, area, facesUp } = await fill(points, [[...points.keys()]], 1 + random() * 5, random() * 90);
  expect(area).toBeCloseTo(
    sides.reduce((sum, side) => sum + side),
    1,
  );
  expect(facesUp).toBe(true);
  await prepare(geometry);
  const edges = geometry.getEdges();
  const borderLength = Array.from({ length: geometry.getEdgeAmount() }, (_, edge) => edge * 6)
    .filter((edge) => edges[edge + 5] < 0)
    .map((edge) => [0, 1].map((end) => new Vector3().fromArray(geometry.getVertices(), edges[edge + end] * 3)))
    .reduce((sum, [from, to]) => sum + from.distanceTo(to), 0);
  const outline = points.map((point, corner) => at(...point).distanceTo(at(...points[(corner + 1) % corners])));
  expect(borderLength).toBeCloseTo(
    outline.reduce((sum, side) => sum + side),
    0,
  );
});

test('an outline out of the plane carries the grid along', async () => {
  const tilted: Point[] = [
    [0, 0, 0],
    [20, 0, 10],
    [20, 20, 10],
    [0, 20, 0],
  ];
  const group = groupOf([LOOP], false);
  const geometry = await triangulateProfile(running, makeProfile(tilted, []), [group], 5, 5, 0, false);
  if (!geometry) throw new Error('cancelled');
  const vertices = geometry.getVertices();
  for (let id = 0; id < vertices.length; id += 3) expect(vertices[id + 2]).toBeCloseTo(vertices[id] / 2);
  expect(await triangulateProfile({ aborting: true }, makeProfile(tilted, []), [group], 5, 5, 0, false)).toBe(false);
});

test.each([[true], [false]])('an open box is closed with a grid; the faces beside it are cut: %s', async (cuts) => {
  const { geometry: box } = await makeBox(10);
  box.setFaces(box.getFaces().slice(0, 20));
  box.setFaceUVs(new Float32Array(40));
  box.setFaceUVsUsed(true);
  // One wall and the floor in the first material, and the other walls in the second.
  box.setFaceTextures(Uint8Array.of(0, 1, 1, 1, 0));
  box.setFaceTexturesUsed(true);
  await prepare(box);
  const top = groupOf([[4, 5, 7, 6]], true, at(0, 0, -1), at(0, 0, 10));
  const filled = await triangulate(running, box, [top], cuts, 3, 3, 0);
  if (!filled) throw new Error('cancelled');
  const solid = checkSolid(filled.getVertices(), filled.getFaces());
  expect([solid.closed, solid.volume.toFixed(6)]).toEqual([true, '1000.000000']);
  expect(filled.getFaceAmount()).toBeGreaterThan(box.getFaceAmount());
  expect(Array.from(filled.getVertices().slice(0, 24))).toEqual(Array.from(box.getVertices()));
  expect(filled.getUv().some((place) => place > 0 && place < 1)).toBe(true);
  expect(filled.getFaceTextures()?.at(-1)).toBe(1);
});

test('what fills a hole between painted corners has the colour of those that are near', async () => {
  const { geometry: box } = await makeBox(10);
  box.setFaces(box.getFaces().slice(0, 20));
  const isRight = (positions: ArrayLike<number>) => Array.from(positions).flatMap((x, at) => (at % 3 ? [] : x > 5));
  box.setVertexColors(Float32Array.from(isRight(box.getVertices()).flatMap((right) => [Number(right), 0, 0])));
  box.setVertexColorsUsed(true);
  await prepare(box);
  const top = groupOf([[4, 5, 7, 6]], true, at(0, 0, -1), at(0, 0, 10));
  const filled = await triangulate(running, box, [top], false, 3, 3, 0);
  if (!filled) throw new Error('cancelled');
  const reds = Array.from(filled.getVertexColors() ?? []).filter((_, at) => at % 3 === 0);
  expect(reds.length).toBeGreaterThan(8);
  expect(reds.map((red) => red > 0.5)).toEqual(isRight(filled.getVertices()));
});

test('edges are chained into paths', () => {
  const edges = new Map([
    ['1;2', 1],
    ['2;3', 1],
    ['3;4', 1],
    ['1;4', 1],
    ['7;8', -1],
    ['9;9', 1],
    ['10;11', 1],
  ]);
  expect(createPathFromEdgeMap(edges)).toEqual([
    [4, 1, 2, 3, 4],
    [10, 11],
  ]);
});
