/*
 * Checks how sketches are turned into line segments, kept up to date, cloned, imported and hit by
 * rays. Most cases build a small profile with makeProfile, change its elements, run one of the
 * update methods and compare the flat buffers. Six position numbers and two state bytes belong to
 * a segment, which is where the divisions and array lengths in the expectations come from.
 */
import {
  BufferAttribute,
  BufferGeometry,
  Color,
  MathUtils,
  Path,
  PerspectiveCamera,
  Raycaster,
  Shape,
  Vector3,
} from 'three';
import { describe, expect, test } from 'vitest';
import { makeProfile, type Point, ring, square } from '../../../tests/kernel/profiles';
import '../../materials/profileMaterial';
import { MaterialUtils } from '../../materials/materialUtils';
import type { KernelHit } from '../contracts';
import { PointerRay } from '../pointerRay';
import { Profile } from '../profile';
import { BufferProfileGeometry, ProfileGeometry } from './profileGeometry';

const SQUARE = square(10);
const AROUND = ring(4);

describe('splines', () => {
  test.each([
    ['long', 60, 12],
    ['short', 10, 4],
  ])('a %s one of four vertices is drawn in as many segments as its length asks for', (_, length, segments) => {
    const points = [0, 1, 2, 3].map((at): Point => [(at * length) / 3, 0, 0]);
    const geometry = makeProfile(points, [], [[0, 1, 2, 3]]);
    expect(geometry.getPositions().length / 6).toBe(segments);
    // Lifting a vertex makes the spline longer, yet an update has to fit it into the slots it
    // already has, so the count must not follow the length.
    geometry.getVertices()[1].y = 25;
    geometry.updateRenderingBuffers();
    expect(geometry.getPositions().length / 6).toBe(segments);
    expect(Array.from(geometry.getPositions()).includes(25)).toBe(true);
  });

  test('a closed one comes back to its first vertex and names it twice', () => {
    const geometry = makeProfile(SQUARE.slice(0, 3), [], [[0, 1, 2, 0]]);
    const positions = geometry.getPositions();
    // The last three numbers are the end of the last segment, which has to meet vertex 0 exactly.
    expect([...positions.slice(-3)]).toEqual([0, 0, 0]);
    // The id appears twice because the spline names vertex 0 twice; that makes two connections, so
    // the vertex is no loose end.
    expect(geometry.getVertices()[0].splineIds).toEqual([0, 0]);
  });
});

test('an arc whose vertices fall together neither stretches the bounds nor is hit where it is not', () => {
  const points: Point[] = [
    [100, 0, 0],
    [100, 0, 0.01],
    [110, 0, 0],
  ];
  const geometry = makeProfile(points, [], [], [[0, 1, 2]]);
  // All 15 slots of the arc are reserved, but its two nearly equal vertices leave just one segment
  // to draw.
  expect(geometry.getPositions().length / 6).toBe(15);
  expect(geometry.getArcs()[0]._bufferIndexes).toEqual([0]);
  // Spare slots left at zero would pull the minimum down to 0; lying on the arc's end they keep it
  // at 100.
  expect(geometry.boundingBox?.min.x).toBe(100);

  // With the middle vertex moved away the arc needs 15 segments instead of one, which forces a
  // full redraw.
  geometry.getVertices()[1].set(105, 5, 0);
  geometry.updateArcRendering([0]);
  expect(geometry.getArcs()[0]._bufferIndexes.length).toBe(15);
});

test('vertices know their elements, their direction and whether the paths are closed', () => {
  const closed = makeProfile(SQUARE, AROUND);
  expect(closed.hasOnlyClosedPaths()).toBe(true);
  // Edges are visited from the last to the first, hence 3 before 0.
  expect(closed.getVertices()[0].edgeIds).toEqual([3, 0]);
  // The directions away from both neighbours, (-1, 0, 0) and (0, 0, -1), add up to a diagonal of
  // length 1.
  expect(closed.getVertices()[0]._normal.toArray()).toEqual(
    [-Math.SQRT1_2, 0, -Math.SQRT1_2].map((n) => expect.closeTo(n)),
  );
  // Edges 2 and 3 are left out because vertex 3, which they share, is not among the given ones.
  expect(closed.edgesFromVertices([0, 1, 2])).toEqual([0, 1]);

  const straight = makeProfile(
    [
      [0, 0, 0],
      [1, 0, 0],
      [2, 0, 0],
    ],
    [
      [0, 1],
      [1, 2],
    ],
  );
  expect(straight.hasOnlyClosedPaths()).toBe(false);
  // The directions (1, 0, 0) and (-1, 0, 0) cancel, so the middle vertex has none.
  expect(straight.getVertices()[1]._normal.length()).toBe(0);
});

test('a changed sketch is drawn with the marks and lengths that it has now', () => {
  const geometry = makeProfile(SQUARE, AROUND);
  const { version } = geometry.getSelectionStates();
  geometry.getEdges()[1]._selected = true;
  geometry.drawGeometry();
  // Edge 1 owns the state bytes 2 and 3, one for each end.
  expect([...geometry.getSelectionStates().array]).toEqual([0, 0, 1, 1, 0, 0, 0, 0]);
  expect(geometry.getSelectionStates().version).toBeGreaterThan(version);
  geometry.setEdges(geometry.getEdges().slice(0, 2));
  geometry.drawGeometry();
  expect(geometry.getSelectionStates()).toMatchObject({ count: 2, array: Uint8Array.of(0, 0, 1, 1) });
  // Distances run on from one edge to the next: 0 to 10, then 10 to 20.
  expect([...geometry.getInstanceDistanceStart().array]).toEqual([0, 10, 10, 20]);
});

test('clones: one shares nothing, the other takes the place of its source', () => {
  const geometry = makeProfile(SQUARE, AROUND, [[0, 2]]);
  geometry.getEdges()[1]._selected = true;
  geometry.drawGeometry();
  const independent = geometry.topologyClone();
  independent.getVertices()[0].x = -5;
  expect(geometry.getVertices()[0].x).toBe(0);
  // The deep copy starts without drawn marks, although edge 1 was selected in its source.
  expect([...independent.getSelectionStates().array].some(Boolean)).toBe(false);
  const quick = geometry.quickClone();
  expect(quick.getVertices()).toBe(geometry.getVertices());
  // Ten bytes: eight for the four edges and two for the single segment of the spline.
  expect([...quick.getSelectionStates().array]).toEqual([0, 0, 1, 1, 0, 0, 0, 0, 0, 0]);

  const lines = new BufferProfileGeometry();
  lines.setPositions([0, 0, 0, 1, 1, 1]);
  lines.setColors([1, 0, 0, 1, 0, 0]);
  lines.setSelection(new Uint8Array(2));
  expect([...lines.quickClone().getPositions()]).toEqual([0, 0, 0, 1, 1, 1]);
});

test('what is drawn in one call follows every change, and leaves the geometry as others draw it', () => {
  const geometry = makeProfile(SQUARE, AROUND);
  const { index, instanceCount } = geometry;
  const readFirst = () => {
    // The first three words hold the bits of floats, the fourth holds colour and state, so the
    // same memory is read in two ways.
    const { data } = geometry.drawTogether().image as { data: Uint32Array };
    geometry.drawOneByOne();
    return [...new Float32Array(data.buffer, 0, 3), data[3].toString(16)];
  };
  // Red sits in the lowest byte, so the colour 3f7fbf reads backwards as bf7f3f.
  expect(readFirst()).toEqual([0, 0, 0, 'bf7f3f']);
  geometry.getVertices()[0].set(1, 2, 3);
  geometry.updateRenderingBuffers();
  geometry.setSelection(new Uint8Array(8).fill(2));
  geometry.computeVertexColors(new Color(1, 0, 0));
  // State 2 fills the top byte, above blue 00, green 00 and red ff.
  expect(readFirst()).toEqual([1, 2, 3, '20000ff']);
  expect([geometry.index, geometry.instanceCount, geometry.getAttribute('position').count]).toEqual([
    index,
    instanceCount,
    8,
  ]);
});

test('foreign lines and shapes become vertices and edges', () => {
  const lines = new BufferGeometry();
  // After rounding, 1.0000001 equals 1 and the third line runs from a vertex to itself, which
  // leaves three vertices and two edges.
  const points = [0, 0, 0, 1, 0, 0, 1.0000001, 0, 0, 1, 1, 0, 1, 1, 0, 1, 1, 0.0000001];
  lines.setAttribute('position', new BufferAttribute(new Float32Array(points), 3));
  const geometry = new ProfileGeometry();
  geometry.convertFromBufferGeometry(lines);
  expect([geometry.getVertexAmount(), geometry.getEdgeAmount()]).toEqual([3, 2]);

  const shape = new Shape().moveTo(0, 0).lineTo(10, 0).lineTo(10, 10).lineTo(0, 0);
  shape.holes.push(new Path().moveTo(4, 2).lineTo(6, 2).lineTo(6, 4).lineTo(4, 2));
  const drawn = new ProfileGeometry();
  drawn.extractShapes([shape]);
  // Outline and hole are triangles that give three vertices and three edges each; the repeated
  // closing point adds none.
  expect([drawn.getVertexAmount(), drawn.getEdgeAmount()]).toEqual([6, 6]);
  expect(drawn.getVertices().every(({ y }) => y === 0)).toBe(true);
});

test('a ray finds the line that is closest to it and names its element', () => {
  const geometry = makeProfile(SQUARE, AROUND.slice(0, 3), [[3, 0]], [[0, 1, 2]]);
  const profile = new Profile(geometry, MaterialUtils.profileMaterial(100, 100));
  profile.position.set(100, 0, 0);
  profile.updateMatrixWorld();
  // The ray passes 0.2 beside the spline at x = 100 and 5 away from the edges at both of its ends.
  const raycaster = new Raycaster(new Vector3(100.2, 50, 5), new Vector3(0, -1, 0));
  const [hit] = raycaster.intersectObject(profile) as unknown as KernelHit[];
  // The three edges take the slots 0 to 2, so the spline is drawn in slot 3.
  expect(hit).toMatchObject({ type: 'spline', splineId: 0, bufferIndex: 3, color: '3f7fbf', distance: 50 });
  expect(hit.point.toArray()).toEqual([100, 0, 5]);
  // Now the nearest line is 10 away, too far for a hit.
  raycaster.ray.origin.set(105, 50, 20);
  expect(raycaster.intersectObject(profile)).toEqual([]);
});

test.each([4, 40, 122.5, 400])('the pointer meets a line by pixels, from %d mm as well', (distance) => {
  const profile = new Profile(makeProfile(SQUARE, AROUND), MaterialUtils.profileMaterial(100, 100));
  const height = 750;
  // Size of one pixel at this distance, from half of the 35 degree field of view; at 400 it is
  // about 0.34.
  const pixel = (2 * Math.tan(MathUtils.degToRad(17.5)) * distance) / height;
  const pointer = new PointerRay(new Vector3(), new Vector3(0, -1, 0));
  pointer.setPicture(new PerspectiveCamera(35, 1, 1, 1000), height, false);
  // The threshold falls below zero close up, about -0.68 at a distance of 4, so a hit there cannot
  // rest on it.
  pointer.params.Line.threshold = distance / 175 - 0.7;
  const meets = (pixels: number) => {
    // The ray moves outwards from the middle of the first edge, away from the rest of the square.
    pointer.ray.origin.set(5, distance, -pixels * pixel);
    return pointer.intersectObject(profile).length === 1;
  };
  expect([0, 3.5, 17].map(meets)).toEqual([true, true, false]);
});
