/*
 * Draws shapes, lines and splines into a `FreehandContent` and checks what comes out: the solids
 * or sketches that `createGeometries` builds, the sheets that planes share, the packed snapshots
 * and the vertices found near a point. Most drawings lie on the shared `floor`, in squares of
 * known size, so that an expected volume is simply area times the height of 20. `solid` measures
 * the first geometry alone; tests with several sheets read the bounding boxes instead. Each test
 * makes its own content, and some clear it between drawings.
 */
import { MathUtils, Vector3 } from 'three';
import { describe, expect, test } from 'vitest';
import { checkSolid } from '../../base/solidCheck';
import type { Geometry } from '../../geometry/geometry';
import { IntersectionPlane } from '../../geometry/intersectionPlane';
import type { ProfileGeometry } from '../../geometry/sketch/profileGeometry';
import { donut, rectangle2 } from '../../profile/outlines/pathShapes';
import type { PathSet } from '../../profile/outlines/paths';
import { DrawingPlane, type DrawingPlaneType } from '../drawingPlane';
import { Mirror } from '../symmetry';
import { createGeometries, type FillSettings } from './finishing';
import { FreehandContent } from './freehandContent';

const SETTINGS: FillSettings = {
  height: 20,
  holes: false,
  fill: { top: true, bottom: true },
  surfaceFill: { polygons: false },
};

const makePlane = (type: DrawingPlaneType, offset = 0, turn = 0) => {
  const plane = new DrawingPlane(type, 'p', 'Plane', true, true, 700, 50, 'mm');
  plane.setOffsetAndRotation(offset, 0, turn);
  return plane;
};
/**
 * Shared by the tests, so none may move it; the one that needs another centre and other axes
 * changes a copy.
 */
const floor = makePlane('xz');
const square = (x: number, y: number, size = 50): PathSet =>
  [...rectangle2({ x, y }, { x: x + size, y: y + size })].map((path) => [...path]);

/**
 * Joins each point to the one before by the IDs of their vertices. The vertices are returned so
 * that a test can hang a spline on them or look for them again.
 */
function drawLines(content: FreehandContent, points: readonly Vector3[], plane: IntersectionPlane, isErasing = false) {
  const to = { plane, isErasing };
  const vertices = points.map((point) => content.addVertex(point, to));
  for (let at = 1; at < vertices.length; at++) content.addEdge(vertices[at - 1]._ID, vertices[at]._ID, to);
  return vertices;
}

/**
 * Expects a geometry for the first sheet: a drawing that encloses nothing gives undefined there
 * and would throw.
 */
const solid = (content: FreehandContent, settings = SETTINGS) => {
  const [geometry] = createGeometries(content, settings) as Geometry[];
  return checkSolid(geometry.getVertices(), geometry.getFaces());
};

describe('a finished drawing', () => {
  test.each<[string, DrawingPlane]>([
    ['on the floor', floor],
    ['upright', makePlane('xy', 30)],
    ['upright and turned', makePlane('xy', 30, 20)],
    ['on the side', makePlane('yz', -40)],
  ])('is a closed solid that grows along the plane, with its hole or without: %s', (_, plane) => {
    const content = new FreehandContent();
    content.addShapes(donut({ x: -40, y: -40 }, { x: 40, y: 40 }, 60), { plane });
    const ring = solid(content);
    expect(ring).toMatchObject({ closed: true, outward: true });
    // The outer outline has 60 corners at radius 40, an area of about 5017. The hole has half that
    // radius and takes a quarter away: 3763 x 20 is about 75,261.
    expect(ring.volume).toBeCloseTo(75_261, -1);
    // With `holes` set the hole is filled as well: 5017 x 20.
    expect(solid(content, { ...SETTINGS, holes: true }).volume).toBeCloseTo(100_349, -1);
    const [{ boundingBox }] = createGeometries(content, SETTINGS).map((geometry) => {
      geometry?.computeBoundingBox();
      return geometry as Geometry;
    });
    const middle = boundingBox?.getCenter(new Vector3()) ?? new Vector3();
    // The distance is signed: half the height of 20 on the positive side shows that the solid
    // grows from the plane to that side and not to both.
    expect(plane.distanceToVectorWithoutAbs(middle)).toBeCloseTo(10, 3);
  });

  test('lines give the regions that they enclose; a curve that closes on them belongs to one', () => {
    const content = new FreehandContent();
    const corners = [new Vector3(), new Vector3(50, 0, 0), new Vector3(50, 0, 50), new Vector3(0, 0, 50)];
    drawLines(content, [...corners, corners[0]], floor);
    expect(solid(content).volume).toBeCloseTo(50_000, 3);
    content.clear();
    // Two edges leave the outline open, yet it counts as closed from end to start: a triangle of
    // 1250, times 20.
    drawLines(content, corners.slice(0, 3), floor);
    expect(solid(content).volume).toBeCloseTo(25_000, 3);
    content.clear();
    drawLines(content, corners.slice(0, 2), floor);
    // A single edge encloses nothing, but its sheet still has an entry in the list.
    expect(createGeometries(content, SETTINGS)).toEqual([undefined]);

    content.clear();
    const ends = drawLines(content, corners.slice(0, 3), floor);
    content.addSpline(5);
    const middle = content.addVertex(new Vector3(10, 0, 40), { plane: floor });
    // The spline begins and ends on vertices of the lines, which joins both into one outline. Its
    // middle at (10, 40) lies beyond the diagonal from (50, 50) to (0, 0), so the region grows
    // past the triangle's 25,000.
    for (const vertex of [ends[2], middle, ends[0]]) content.addSplineVertex(vertex, { plane: floor });
    const [geometry] = createGeometries(content, SETTINGS) as Geometry[];
    const joined = checkSolid(geometry.getVertices(), geometry.getFaces());
    expect(joined).toMatchObject({ closed: true, outward: true });
    expect(joined.volume).toBeGreaterThan(25_000);
  });

  test('a shape that was erased over empty ground cuts what is painted there later', () => {
    const content = new FreehandContent();
    // True means that nothing was there to erase; the shape is kept all the same.
    expect(content.subtractPaths(square(10, 10, 20), floor)).toBe(true);
    content.redraw();
    // Four edges, each with two ends of three coordinates.
    expect(content._eraserLines.geometry.getPositions()).toHaveLength(4 * 6);
    content.addShapes(square(0, 0), { plane: floor });
    expect(solid(content).volume).toBeCloseTo((2500 - 400) * 20, 3);
  });

  test('what is erased across the mirror can be painted again', () => {
    const content = new FreehandContent();
    content.addShapes(square(-50, -50, 100), { plane: floor });
    content.mirror = new Mirror('x', 700);
    // The square lies across the mirror and falls on its own image, so 400 is lost once and not
    // twice.
    expect(content.subtractPaths(square(-10, -10, 20), floor)).toBe(false);
    expect(solid(content).volume).toBeCloseTo((10_000 - 400) * 20, 3);
    content.addShapes(square(-10, -10, 20), { plane: floor });
    // The full volume shows that the erased shape does not go on cutting what is painted after it.
    expect(solid(content).volume).toBeCloseTo(10_000 * 20, 3);
  });

  test('at height 0 it is a sketch of its outlines, or a flat surface', () => {
    const content = new FreehandContent();
    content.addShapes(donut({ x: -20, y: -20 }, { x: 20, y: 20 }, 60), { plane: floor });
    const [sketch] = createGeometries(content, { ...SETTINGS, height: 0 }) as ProfileGeometry[];
    // Two rings of 60 points, each closed by as many edges, and no faces.
    expect([sketch.getVertexAmount(), sketch.getEdgeAmount(), sketch.isMesh()]).toEqual([120, 120, false]);
    const flat = { ...SETTINGS, height: 0, surfaceFill: { polygons: true } };
    expect(createGeometries(content, flat)[0]?.isMesh()).toBe(true);
  });
});

test('what is drawn goes to its own plane, and mirrored to the one opposite, also when that has other axes', () => {
  const content = new FreehandContent();
  const side = makePlane('yz', 50);
  content.mirror = new Mirror('x', 700);
  content.addShapes(square(0, 0), { plane: side });
  const boxes = createGeometries(content, SETTINGS).map((geometry) => {
    geometry?.computeBoundingBox();
    return [geometry?.boundingBox?.min.x, geometry?.boundingBox?.max.x];
  });
  // Both solids are 20 high and grow away from the middle: from 50 to 70, and mirrored from -50 to
  // -70.
  expect(boxes).toEqual([
    [50, 70],
    [-70, -50],
  ]);

  // The same drawing again, on a plane whose centre and axes are not those of the one it shares.
  content.clear();
  content.mirror = null;
  content.addShapes(square(0, 0), { plane: floor });
  const other = new IntersectionPlane(false).copy(floor);
  other.updateCenter(new Vector3(100, 0, 0));
  other._dx.applyAxisAngle(new Vector3(0, 1, 0), MathUtils.degToRad(90));
  other._dy.applyAxisAngle(new Vector3(0, 1, 0), MathUtils.degToRad(90));
  content.addShapes(square(0, 0), { plane: other });
  // Both planes lie in the same flat surface, so the second drawing joins the first sheet and has
  // to be converted to its centre and axes.
  expect(content.sheets).toHaveLength(1);
  const [geometry] = createGeometries(content, SETTINGS) as Geometry[];
  geometry.computeBoundingBox();
  // Turned by 90 degrees about (100, 0, 0), the second square covers x from 100 to 150 and z from
  // -50 to 0. Left unconverted, it would lie on the first.
  expect([geometry.boundingBox?.min.z, geometry.boundingBox?.max.x]).toEqual([-50, 150]);
  // An offset of 4 or a turn of one degree is already enough for a sheet of its own.
  for (const near of [makePlane('xz', 4), makePlane('xz', 0, 1)]) content.addShapes(square(0, 0), { plane: near });
  expect(content.sheets).toHaveLength(3);
});

test('a snapshot brings everything back, and shares what has not changed with its neighbour', () => {
  const content = new FreehandContent();
  const upright = makePlane('xy', 30, 20);
  content.addShapes(donut({ x: -40, y: -40 }, { x: 40, y: 40 }, 60), { plane: upright });
  drawLines(content, [new Vector3(0, 0, 0), new Vector3(10.123456789, 0, 0)], floor);
  content.addSpline(7);
  for (const x of [1, 2, 3]) {
    content.addSplineVertex(content.addVertex(new Vector3(x, 0, x * x), { plane: floor }), { plane: floor });
  }
  // Erases where nothing lies, so that the snapshot has an erased shape to carry too.
  content.subtractPaths(square(200, 200), upright);
  const before = content.pack();
  content.addShapes(square(0, 0), { plane: floor });
  const after = content.pack();
  // The very same list, not an equal one: adding a shape leaves the vertices alone, so the
  // neighbours share them.
  expect(after.vertices).toBe(before.vertices);
  expect(after.shapes).not.toEqual(before.shapes);
  // Going back to `before` at the end shows that nothing of `after` stays behind.
  for (const lists of [before, after, before]) {
    content.unpack(lists);
    expect(content.pack()).toEqual(lists);
    // Not the remembered lists, but what was made of them.
    content.pointsMoved();
    expect(content.pack()).toEqual(lists);
  }
  expect(content.sheets[0].plane.hasMirroredAxes()).toBe(upright.hasMirroredAxes());
  expect(content.isEmpty).toBe(false);
  // Unpacking an empty snapshot has to remove what was there, sheets included.
  content.unpack(new FreehandContent().pack());
  expect([content.isEmpty, content.sheets.length]).toEqual([true, 0]);
});

test('points are drawn to the nearest vertex of their kind, else to the nearest corner of an outline', () => {
  const content = new FreehandContent();
  content.addShapes(square(0, 0), { plane: floor });
  const [, end] = drawLines(content, [new Vector3(-9, 0, 0), new Vector3(3, 0, 0)], floor);
  const near = (x: number, isErasing = false) =>
    content.checkForCloseVertex(new Vector3(x, 0, 0), 3, { plane: floor, isErasing });
  // The vertex at 3 wins at a distance of 2, although the corner of the square at 0 is only 1
  // away: corners count only when no vertex is near enough.
  expect(near(1)).toBe(end);
  // The lines were not drawn for erasing, so their vertices are passed over and the corner is
  // found.
  expect(near(1, true)?.toArray()).toEqual([0, 0, 0]);
  expect(near(20)).toBeUndefined();
});
