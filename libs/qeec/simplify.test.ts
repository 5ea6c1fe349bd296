/*
 * Runs the simplifier on generated solids and checks what must survive: closedness, volume, holes
 * and nearness to the original surface. Most cases pass geometry without an index, so that welding
 * by place comes first and, where the topology is to be kept, the separate collapse for it is
 * used.
 */
import {
  BoxGeometry,
  type BufferGeometry,
  ExtrudeGeometry,
  Path,
  Shape,
  SphereGeometry,
  TorusGeometry,
  Vector2,
  Vector3,
} from 'three';
import { MeshBVH } from 'three-mesh-bvh';
import { beforeAll, expect, test } from 'vitest';
import { solidFacts } from '../../tests/exchangeFiles';
import { packTriangles, unpackTriangles } from '../native/geometry';
import { InputMessage, type SimplifierInput } from './messages';
import { simplify, startSimplifier } from './simplify';

// The simplifier's module must be ready before the first call, so the returned promise is awaited
// here.
beforeAll(startSimplifier);

const USUAL = { normalCheck: true, normalThrRad: Math.PI / 2, boundaryQuadricWeight: 0.5, qualityQuadricWeight: 0.001 };

/**
 * Later spreads win: a test's own input overrides the usual values, and these override the empty
 * message.
 */
const run = (geometry: BufferGeometry, input: Partial<SimplifierInput>) =>
  simplify({ ...InputMessage.empty(), ...USUAL, mesh: packTriangles(geometry), ...input }, () => {});

test.each([
  [false, false, 0.8],
  [false, true, 0.5],
  [true, false, 0.8],
  [true, true, 0.5],
])('a torus keeps its form with a tenth of its triangles: %s, %s', (preserveTopology, optimalPlacement, farthest) => {
  // 50 by 100 quads make 10000 triangles, of which 1000 are a tenth.
  const torus = new TorusGeometry(40, 10, 50, 100);
  const thin = run(torus.toNonIndexed(), { targetSimplices: 1000, preserveTopology, optimalPlacement });
  expect(solidFacts(thin)).toMatchObject({ faces: 1000, isClosed: true });
  const surface = new MeshBVH(unpackTriangles(thin));
  const point = new Vector3();
  const positions = torus.attributes['position'];
  for (let vertex = 0; vertex < positions.count; vertex++) {
    const nearest = surface.closestPointToPoint(point.fromBufferAttribute(positions, vertex));
    expect(nearest?.distance).toBeLessThan(farthest);
  }
});

// For the thin plate, half a hundredth of 150 would allow 0.75, far more than its thickness of
// 0.1. The limit from volume over surface is about 0.006 and has to hold it.
test.each([
  ['a cube', new BoxGeometry(100, 100, 100), 12],
  ['a plate thinner than that', new BoxGeometry(150, 80, 0.1), 12],
  ['a plate with triangles to spare', new BoxGeometry(100, 80, 2, 10, 10, 1), 230],
])('where the surface may move by half a hundredth, corners stay: %s', (_, box, faces) => {
  const { width, height, depth } = box.parameters;
  for (const preserveTopology of [false, true]) {
    // Asks for two triangles fewer than the form needs, so the limit on movement must stop the
    // collapse and not the count.
    const thin = run(box.toNonIndexed(), { targetSimplices: faces - 2, largestMove: 0.005, preserveTopology });
    expect(solidFacts(thin).volume / (width * height * depth)).toBeCloseTo(1, 3);
  }
});

test('a rough ball whose surface folds on the way is closed again, also by the places of its vertices', () => {
  const ball = new SphereGeometry(20, 100, 50).toNonIndexed();
  const places = ball.attributes['position'].array;
  for (let at = 0; at < places.length; at++) {
    const corner = at - (at % 3);
    // The factor depends on nothing but the vertex's own coordinates, so its copies in
    // neighbouring triangles move alike and the ball stays closed.
    places[at] *= 1 + 0.05 * Math.sin(places[corner] * 917 + places[corner + 1] * 573 + places[corner + 2] * 771);
  }
  const thin = run(ball, { targetSimplices: 4000 });
  const { faces, volume, isClosed } = solidFacts(thin);
  // Folds cost more triangles than were to go.
  expect([faces < 4000, isClosed]).toEqual([true, true]);
  // The ball has 9800 triangles, so a target of 10000 removes none and gives the volume to compare
  // with.
  expect(volume / solidFacts(run(ball, { targetSimplices: 10_000 })).volume).toBeCloseTo(1, 2);
  // Dropping the index forces a new weld by place. The target equals the present count, so any
  // triangle lost here had corners that fell together.
  const welded = run(unpackTriangles(thin).toNonIndexed(), { targetSimplices: faces });
  expect(solidFacts(welded)).toMatchObject({ faces, isClosed: true });
});

test('all holes of a thin plate stay open on request, even if fewer triangles go than were wanted', () => {
  const outline = new Shape([new Vector2(0, 0), new Vector2(100, 0), new Vector2(100, 100), new Vector2(0, 100)]);
  for (let hole = 0; hole < 25; hole++) {
    // Five holes a row, 20 apart: hole 7 is centred at 50, 30.
    outline.holes.push(
      new Path().absarc(10 + (hole % 5) * 20, 10 + Math.floor(hole / 5) * 20, 5, 0, 2 * Math.PI, true),
    );
  }
  const plate = new ExtrudeGeometry(outline, { depth: 2, bevelEnabled: false });
  for (const targetSimplices of [700, 4]) {
    const thin = run(plate, { targetSimplices, preserveTopology: true });
    const { faces, isClosed } = solidFacts(thin);
    // A vertex takes three floats of four bytes. In a closed mesh the edges are one and a half
    // times the faces, so Euler's formula shrinks to vertices minus half the faces; 700 faces
    // would need 302 vertices.
    const vertices = thin.vertices.length / 12;
    // Each hole takes two from what a plain solid has.
    expect([isClosed, vertices - faces / 2]).toEqual([true, 2 - 2 * 25]);
  }
});
