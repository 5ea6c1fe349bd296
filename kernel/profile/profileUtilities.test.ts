/*
 * Checks the profile tools on small shapes whose counts and areas can be worked out by hand.
 * Outline coordinates are whole numbers, a thousand to the unit, and the helpers `box` and
 * `areaOf` convert to and from units so that the expected values stay readable. The sketch tests
 * build profiles from points and index pairs, then compare ids, counts and chains. Several tests
 * change one object step by step, so the order of their calls matters.
 */
import { Box3, Ray, Vector3 } from 'three';
import { describe, expect, test } from 'vitest';
import { makeProfile, type Point, ring, square } from '../../tests/kernel/profiles';
import { Group } from '../geometry/group';
import { IntersectionPlane } from '../geometry/intersectionPlane';
import { ProfileGeometry } from '../geometry/sketch/profileGeometry';
import { findEdgePath } from './edgePaths';
import { mergeProfiles, separateProfileGroups } from './editing/profileGroups';
import { earClippingTriangulation, simpleTriangulation } from './fill/triangulate';
import { getFilementsOutsidePolygons, mergePaths, pathOffsetter, simplifyPaths, subtractPaths } from './outlines/clip';
import { processContourHoleRelations, triangulatePaths } from './outlines/contourRelations';
import { haveTouches } from './outlines/outlineTouches';
import { circle2, donut, elipse, rectangle2, rectangle3 } from './outlines/pathShapes';
import { type PathSet, pathArea, pointInPathTest } from './outlines/paths';
import { createEdgePlanes, intersectRayWithPlane, projectPathsForTriangulation } from './planes/planeUtils';
import { convertProfileToSvg, openSvg } from './svg/profileSvg';

const box = (from: number, to: number) => [...rectangle2({ x: from, y: from }, { x: to, y: to })][0];
/**
 * Areas are signed, so a hole that runs against its outline is subtracted; a square unit is 1000 ×
 * 1000 steps, hence the division.
 */
const areaOf = (paths: PathSet) => paths.reduce((sum, path) => sum + pathArea(path), 0) / 1e6;

describe('outlines', () => {
  test('levels of squares within squares', () => {
    // The first three squares lie one within the other, and the last stands apart.
    const paths = [box(0, 50), box(10, 40), box(20, 30), box(60, 70)];
    const plain = processContourHoleRelations(paths);
    // Levels alternate: path 1 is a hole of path 0, while path 2 lies inside that hole and starts
    // an outline of its own.
    expect(plain).toMatchObject({ 0: { holes: [1] }, 2: { holes: [] }, 3: { holes: [] } });
    // With the second argument set, only the outermost paths keep an entry, so path 2 drops out.
    expect(Object.keys(processContourHoleRelations(paths, true))).toEqual(['0', '3']);
    expect(processContourHoleRelations(paths, false, true)).toEqual({
      0: { holes: [1], isHole: false },
      1: { holes: [2], isHole: true },
      2: { holes: [], isHole: false },
      3: { holes: [], isHole: false },
    });
    // Two squares that share the side at x = 10 touch, but neither holds the other.
    const sides = [box(0, 10), rectangle2({ x: 10, y: 0 }, { x: 20, y: 10 })[0]];
    expect(Object.keys(processContourHoleRelations(sides))).toEqual(['0', '1']);
    // A hole and what fills it, each with a point on a side of its own that rounding has put inwards.
    const [lower, upper] = [
      { X: 5000, Y: 1 },
      { X: 5000, Y: 9999 },
    ];
    // The two outlines differ by one step on opposite sides, so each has a point inside the other.
    // Two separate keys mean that neither is taken for a hole.
    const alike = [box(0, 10).toSpliced(1, 0, lower), box(0, 10).toSpliced(3, 0, upper)];
    expect(Object.keys(processContourHoleRelations(alike))).toEqual(['0', '1']);
  });

  test('triangles run counter-clockwise and fill the outline without its hole, however they run', () => {
    // Copied first, because reverse works in place and would turn the original too.
    const reversed = (path: PathSet[number]) => [...path].reverse();
    for (const paths of [
      [box(0, 30), box(10, 20)],
      [reversed(box(0, 30)), reversed(box(10, 20))],
    ]) {
      const relations = processContourHoleRelations(paths);
      // Triangles number the points of all paths in one run, the outline first and the hole after
      // it, so this list has to keep that order.
      const points = [...paths[0], ...paths[1]];
      const triangles = triangulatePaths(paths, relations).flat();
      // The sign is checked for each triangle first, as a triangle running the wrong way would be
      // subtracted from the sum below.
      expect(triangles.every((triangle) => pathArea(triangle.map((index) => points[index])) > 0)).toBe(true);
      // 30 × 30 less the hole of 10 × 10 leaves 800.
      expect(areaOf(triangles.map((triangle) => triangle.map((index) => points[index])))).toBe(800);

      const flat = points.flatMap(({ X, Y }) => [X, Y]);
      // The 4 is the number of the point where the hole begins, after the four corners of the
      // outline.
      const ears = earClippingTriangulation(flat, [4]);
      const cut = Array.from({ length: ears.length / 3 }, (_, at) =>
        ears.slice(at * 3, at * 3 + 3).map((i) => points[i]),
      );
      expect(cut.every((triangle) => pathArea(triangle) > 0)).toBe(true);
      expect(areaOf(cut)).toBe(800);
    }
    // Yields (0, 0), (0, 1), (1, 1) and (1, 0), the corners in walking order, which make two
    // triangles.
    const corners = [0, 1, 2, 3].map((corner) => ({ x: corner >> 1, y: corner >> 1 === corner % 2 ? 0 : 1 }));
    expect(simpleTriangulation(corners).length).toBe(2);
  });

  test('an outline touches itself where a corner lies on a far side, not where its own sides are a unit short', () => {
    const outline = (...places: number[]) =>
      Array.from({ length: places.length / 2 }, (_, at) => ({ X: places[at * 2], Y: places[at * 2 + 1] }));
    // The first side is a single step long, so the corner (0, 0) lies within a fraction of a step
    // of the side from (1, 0) to (-1000, 1). Such closeness must not count as touching, in either
    // direction of travel.
    const short = outline(0, 0, 1, 0, -1000, 1, -1000, -1000, 0, -1000);
    // Here the corner (500, 0) lies in the middle of the first side, which is not its neighbour.
    const touching = outline(0, 0, 1000, 0, 1000, 1000, 500, 0, 0, 1000);
    expect([short, [...short].reverse(), touching].map((path) => haveTouches([path]))).toEqual([false, false, true]);
  });

  test('areas can be merged, cut, cleaned and drawn along', () => {
    const paths = [box(0, 20)];
    // Works on the list it is given: 400 + 400 less the shared 100 makes 700.
    mergePaths(paths, [box(10, 30)]);
    expect([paths.length, areaOf(paths)]).toEqual([1, 700]);
    // The square of 3 × 3 lies wholly inside, so it becomes a second path and takes 9 from the
    // area.
    subtractPaths(paths, [box(5, 8)]);
    expect([paths.length, areaOf(paths)]).toEqual([2, 691]);
    const bow = [
      { X: 0, Y: 0 },
      { X: 9, Y: 9 },
      { X: 9, Y: 0 },
      { X: 0, Y: 9 },
    ];
    // The sides of the bow cross in the middle, which splits it into two triangles.
    expect(simplifyPaths([bow]).length).toBe(2);
    expect(simplifyPaths(donut({ x: 0, y: 0 }, { x: 10, y: 10 }, 40)).map((path) => pathArea(path) > 0)).toEqual([
      true,
      false,
    ]);

    const line = [
      { X: -5000, Y: 5000 },
      { X: 15_000, Y: 5000 },
    ];
    // The line runs from x = -5 to 15 across a square from 0 to 10, so 5 units are left at either
    // end.
    const outside = getFilementsOutsidePolygons([box(0, 10)], [line]);
    expect(outside.map((piece) => Math.abs(piece[0].X - piece[1].X))).toEqual([5000, 5000]);

    // The offsetter is a shared object, so paths from an earlier use are cleared before new ones
    // are added.
    pathOffsetter.clear();
    pathOffsetter.addPaths([line], 'miter', 'butt');
    const band: PathSet = [];
    pathOffsetter.execute(band, 1000);
    // The line is 20 long and grows by 1 on both sides; butt ends add no length, so the area is 20
    // × 2.
    expect(areaOf(band)).toBe(40);
  });

  test('what runs back over itself along a horizontal comes to an end', () => {
    const path = (...corners: [x: number, y: number][]) => corners.map(([x, y]) => ({ X: x * 1000, Y: y * 1000 }));
    // Only the rectangle from x = 4 to 9, 10 high, has an area; the rest runs back and forth along
    // y = 0.
    const notched = path([0, 0], [9, 0], [9, 10], [4, 10], [4, 0], [6, 0], [2, 0]);
    // Encloses 1 × 2; the tail along y = 1 is retraced when the path closes.
    const closedByItsEnds = path([3, 1], [3, 3], [2, 3], [2, 1], [1, 1], [0, 1]);
    // Leaves the triangle (0, 0), (1, 0), (0, 1) of area 0.5, as the run out to x = 4 comes back
    // over itself.
    const triangle = path([0, 1], [1, 0], [3, 0], [4, 0], [0, 0]);
    const outlines = [notched, closedByItsEnds, triangle];
    expect(outlines.map((outline) => areaOf(simplifyPaths([outline])))).toEqual([50, 2, 0.5]);
    // An empty path in front must not disturb the one after it.
    expect(areaOf(simplifyPaths([[], notched]))).toBe(50);

    const line = path([2, 0], [2, -1], [4, -1], [0, -1], [0, 1]);
    const pieces = getFilementsOutsidePolygons([box(0, 3)], [line]);
    // The line is split at (4, -1), where it turns back. Its last stretch runs along the left side
    // of the square and still counts as outside.
    expect(pieces).toEqual([path([4, -1], [0, -1], [0, 1]), path([2, 0], [2, -1], [4, -1])]);
  });

  test('shapes', () => {
    const [low, high] = [
      { x: 10, y: 20 },
      { x: 30, y: 30 },
    ];
    // The smallest and largest coordinates of a path, in units, so that shapes compare without
    // regard to their starting point.
    const frameOf = (path: PathSet[number]) => {
      const [xs, ys] = [path.map(({ X }) => X / 1000), path.map(({ Y }) => Y / 1000)];
      return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)];
    };
    // The two points are the ends of a diameter, so the radius is 10 and the circle reaches from y
    // = 10 to 30.
    expect(circle2({ x: 10, y: 20 }, { x: 30, y: 20 }, 4).map(frameOf)).toEqual([[10, 10, 30, 30]]);
    expect(elipse(low, high, 4).map(frameOf)).toEqual([[10, 20, 30, 30]]);
    // The hole has half the width and height of the outline around the same centre, (20, 25).
    expect(donut(low, high, 4).map(frameOf)).toEqual([
      [10, 20, 30, 30],
      [15, 22.5, 25, 27.5],
    ]);
    const sides = rectangle3({ x: 0, y: 0 }, { x: 2, y: 0 }, { x: 2, y: 1 }, 0.4, 10)[0];
    // The long sides come in three pieces, with 2000 / 3 rounded to 667 and 1333, and the short
    // sides stay whole. The height is 0.4 although the third point lies 1 away.
    expect(sides.map(({ X, Y }) => [X, Y])).toEqual([
      [0, 0],
      [667, 0],
      [1333, 0],
      [2000, 0],
      [2000, 400],
      [1333, 400],
      [667, 400],
      [0, 400],
    ]);
    const path = box(0, 10);
    // Inside gives 1, on the outline -1 and outside 0; one step past the side is already outside.
    expect([5000, 10_000, 10_001].map((X) => pointInPathTest({ X, Y: 0 + 3 }, path))).toEqual([1, -1, 0]);
  });
});

describe('planes', () => {
  test('points are laid out as triangles number them', () => {
    const paths = [box(0, 30), box(10, 20).slice(0, 3)];
    const plane = new IntersectionPlane(false).setFromPointAndNormal(new Vector3(0, 5, 0), new Vector3(0, 1, 0));
    const positions: number[] = [];
    const ends: number[] = [];
    projectPathsForTriangulation(positions, paths, plane, processContourHoleRelations(paths), ends, true, 2);
    // Four points and three make 7, with three numbers each; the ends count points, not numbers.
    expect([positions.length, ends]).toEqual([21, [4, 7]]);
    // Every third number from the second on is a height: the plane at 5 plus the lift of 2.
    expect(positions.filter((_, at) => at % 3 === 1).every((y) => Math.abs(y - 7) < 0.01)).toBe(true);
  });

  test('the planes of a sketch, straight runs included', () => {
    const flat = createEdgePlanes(makeProfile(square(10, 0, 5), ring(4)));
    // All four corners span the same plane, so one plane lists each edge once. Sorting makes the
    // check independent of the order in which corners are visited.
    expect(flat.map(({ _ID, _edgeIds }) => [_ID, [..._edgeIds].sort()])).toEqual([[0, [0, 1, 2, 3]]]);
    const corner: Point[] = [
      [0, 0, 0],
      [5, 0, 0],
      [5, 5, 0],
      [5, 9, 0],
      [5, 12, 0],
    ];
    // The chain is open and bends only at its second point. The last two edges meet no bend and
    // reach the plane as straight runs.
    const [plane, ...others] = createEdgePlanes(makeProfile(corner, ring(5).slice(0, 4)));
    expect([[...plane._edgeIds].sort(), others.length]).toEqual([[0, 1, 2, 3], 0]);
    // Without the first point nothing bends, so there is no plane to take the straight edges.
    expect(createEdgePlanes(makeProfile(corner.slice(1), ring(4).slice(0, 3)))).toEqual([]);
  });

  test('a ray meets a plane in front of it only', () => {
    const plane = new IntersectionPlane(false).setFromPointAndNormal(new Vector3(0, 5, 0), new Vector3(0, 1, 0));
    const point = new Vector3();
    const meets = (x: number, y: number) =>
      intersectRayWithPlane(new Ray(new Vector3(1, 8, 2), new Vector3(x, y, 0)), plane, point);
    // Array items are evaluated in order, so `point` is read after the downward ray has written
    // it; the upward and the parallel ray leave it alone.
    expect([meets(0, 1), meets(1, 0), meets(0, -1), ...point.toArray()]).toEqual([false, false, true, 1, 5, 2]);
  });
});

describe('chains of edges', () => {
  const loop = (count: number) =>
    makeProfile(
      Array.from({ length: count }, (_, at): Point => [at, at * at, 0]),
      ring(count),
    );
  // Each row gives the number of edges, the end edge and the chain from edge 0. From 0 to 2 in a
  // loop of five, one edge lies between on one side and two on the other. In a loop of six, edge 3
  // is equally far both ways and the backward one is taken.
  test.each([
    ['the whole loop', 5, -1, [1, 2, 3, 4, 0]],
    ['up to a neighbour', 5, 1, [2, 3, 4, 0]],
    ['the shorter way', 5, 2, [0, 1, 2]],
    ['backward between equals', 6, 3, [3, 4, 5, 0]],
  ])('%s', (_, count, end, path) => {
    expect(findEdgePath(loop(count), 0, end)).toEqual(path);
  });

  test('they stop where lines branch, and become SVG paths', () => {
    // Three edges meet at vertex 1, so neither the tail nor the square continues into the other
    // there.
    const tee = makeProfile([...square(10), [20, 0, 0], [30, 0, 5]], [...ring(4), [1, 4], [4, 5]]);
    expect([findEdgePath(tee, 4), findEdgePath(tee, 0)]).toEqual([
      [4, 5],
      [1, 2, 3, 0],
    ]);
    const svg = convertProfileToSvg(
      makeProfile([...square(10), [50, 0, 0], [60, 0, 0]], [...ring(4), [4, 5]]),
      new Box3(new Vector3()),
    );
    // The pattern stops before the space that ends the path data. The box begins at the origin, so
    // a margin of 5 is all that shifts the square: corner (10, 0) becomes 15 5.
    const paths = [...svg.matchAll(/ d="(.*?) "/g)].map(([, path]) => path);
    expect(paths).toEqual(['M 15 5 L 15 15 L 5 15 L 5 5 Z', 'M 55 5 L 65 5']);
    // A new Box3 is empty, with infinite limits, yet the drawing has to get a finite size.
    expect(openSvg(new Box3())).toContain('width="10mm" height="10mm"');
  });
});

describe('parts of sketches', () => {
  const withPart = (geometry: ProfileGeometry, name: string) => {
    geometry._groupObject._name = name;
    return geometry;
  };

  test('two sketches are grouped and separated again', async () => {
    const group = new ProfileGeometry();
    group._groupObject._groupId = -1;
    const first = withPart(makeProfile(square(10), ring(4)), 'first');
    const second = withPart(makeProfile(square(10, 10), ring(3), [[0, 3, 2]], [[0, 1, 2]]), 'second');
    // A value set by hand, to see that curve settings survive both merging and separating.
    second.getSplines()[0].smoothness = 9;
    await mergeProfiles(group, first);
    await mergeProfiles(group, second);
    // Both sketches have a corner at the same places, yet without welding all 4 + 4 vertices and 4
    // + 3 edges remain.
    expect([group.getVertexAmount(), group.getEdgeAmount(), group._groupIndex]).toEqual([8, 7, 2]);

    const parts = await separateProfileGroups({ geometry: group });
    expect(parts.map(({ _groupObject, _groupIndex }) => [_groupObject._name, _groupIndex])).toEqual([
      ['first', 0],
      ['second', 0],
    ]);
    expect(
      parts.map((part) => [part.getVertexAmount(), part.getEdgeAmount(), part.getSplineAmount(), part.getArcAmount()]),
    ).toEqual([
      [4, 4, 0, 0],
      [4, 3, 1, 1],
    ]);
    // Vertex 0 is the part's own first one, at x = 10, so the ids start again from zero in each
    // part.
    expect([parts[1].getSplines()[0].smoothness, parts[1].getVertices()[0].x]).toEqual([9, 10]);
  });

  test('welding joins what coincides', async () => {
    const target = makeProfile(square(10), ring(4));
    await mergeProfiles(target, makeProfile(square(10, 10), ring(4)), true);
    // The squares share the side at x = 10: two of eight vertices and one of eight edges fall
    // together, and no new part is counted.
    expect([target.getVertexAmount(), target.getEdgeAmount(), target._groupIndex]).toEqual([6, 7, 0]);
  });

  test('nothing is lost without parts, or outside them', async () => {
    const lone = makeProfile(square(10), ring(4));
    expect((await separateProfileGroups({ geometry: lone }))[0].getEdgeAmount()).toBe(4);
    lone._groupObject._children = [new Group(), new Group()];
    lone._groupObject._children[1]._groupId = 1;
    // No part has the number 7, so this edge belongs to none of them; the first part must take it
    // in.
    lone.getEdges()[2]._groupID = 7;
    const parts = await separateProfileGroups({ geometry: lone });
    expect(parts.map((part) => part.getEdgeAmount())).toEqual([4, 0]);
    // The second part receives no edges and is marked by an index of -1.
    expect(parts[1]._groupIndex).toBe(-1);
  });
});
