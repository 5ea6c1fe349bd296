/*
 * Checks edits of sketches by building small profiles, running an edit and comparing the counts
 * and places that come out. Squares lie in the plane of x and z. The dragged edges go through
 * addCopies and often on through applyTypedValue, which redraws the edit at another distance.
 * Other tests cover vertices that are added, removed or joined, edges that are remembered, and the
 * round trip through plain values.
 */
import { Vector3 } from 'three';
import { describe, expect, test } from 'vitest';
import { lengthOfArcs, makeProfile, type Point, ring, rings, square } from '../../tests/kernel/profiles';
import type { ProfileGeometry } from '../geometry/contracts';
import { Profile } from '../geometry/profile';
import { ProfileArc, ProfileSpline } from '../geometry/sketch/profileElements';
import { append } from '../profile/profileBuilder';
import type { Edit } from './contracts';
import { findEdges, joinMemories, rememberEdges } from './edgeMemory';
import { collapseProfileVertices, removeProfileVertex } from './profileRemoval';
import { addCopies, copyChain, copyEdge, findPlaneVertices, findSelectedChain } from './sketchCopies';
import { buildSketch, readSketchData } from './sketchData';
import { addVertexToProfileEdge } from './sketchPoints';
import { applyTypedValue } from './typedValues';

const sketch = (): ProfileGeometry => makeProfile(square(100), ring(4));
/**
 * In the order vertices, edges, splines, arcs, which the expected lists below follow.
 */
const countsOf = (profile: ProfileGeometry | undefined) =>
  profile && [
    profile.getVertexAmount(),
    profile.getEdges().length,
    profile.getSplines().length,
    profile.getArcs().length,
  ];

/** Straight to the inside of a square, or out of it. */
function inward(profile: ProfileGeometry, edgeId: number): Vector3 {
  // Divides by 4 to find the centre, so the profile must have four vertices. The part of the way
  // to the centre that runs along the edge is taken off: (50, 0, 50) from the start of an edge
  // along x leaves (0, 0, 50), and so (0, 0, 1).
  const { a, b } = profile.getEdges()[edgeId];
  const [start, end] = [a, b].map((id) => profile.getVertices()[id]);
  const middle = profile
    .getVertices()
    .reduce((sum, vertex) => sum.add(vertex), new Vector3())
    .divideScalar(4);
  const way = end.clone().sub(start).normalize();
  const across = middle.sub(start);
  return new Vector3().copy(across).addScaledVector(way, -across.dot(way)).normalize();
}

/**
 * The default lets the result of addCopies be passed on directly; when that is undefined, the
 * missing profile fails the test.
 */
function typeInto(edit: Edit = {}, value: number): ProfileGeometry {
  const object = new Profile(edit.profile ?? expect.fail());
  return applyTypedValue(object, edit, value, false)?.profile ?? expect.fail();
}

describe('a dragged edge', () => {
  // Each row holds the wanted distance, the one expected after drawing to a near place, and the
  // direction. The neighbours are 100 long, so 52 is drawn to 50.
  test.each([
    ['into the square, on its neighbours', 25, 25, 1],
    ['drawn to their middles', 52, 50, 1],
    ['out of it, joined to the edge', 20, 20, -1],
  ])('%s', (_, wanted, expected, direction) => {
    const profile = sketch();
    const side = inward(profile, 0).multiplyScalar(direction);
    const copy = copyEdge(profile, 0, side, wanted, true);
    expect(copy.distance).toBe(expected);
    const { profile: edited, targets = [] } = addCopies(profile, [copy]) ?? expect.fail();
    // Two new vertices either way. Inside, both neighbours are cut in two and the copy is added: 4
    // + 2 + 1 = 7 edges. Outside, the copy and two joining edges are added: 4 + 3 = 7.
    expect(countsOf(edited)).toEqual([6, 7, 0, 0]);
    expect(targets).toMatchObject([{ vertexData: [{}, {}] }]);
    expect(countsOf(profile)).toEqual([4, 4, 0, 0]);
  });

  test('stays where it is when the typed distance leads onto the far side', () => {
    const profile = sketch();
    const edit = addCopies(profile, [copyEdge(profile, 0, inward(profile, 0), 25, true)]) ?? expect.fail();
    // At 100 the copy would lie on the far side, and 500 is beyond it. Neither brings a new edge,
    // so both answer undefined.
    expect([100, 500].map((value) => applyTypedValue(new Profile(edit.profile), edit, value, false))).toEqual([
      undefined,
      undefined,
    ]);
  });

  test('takes the corners on which it ends, and leaves them when another distance is typed', () => {
    const places: Point[] = [...square(100), ...square(100, 150)];
    const profile = makeProfile(places, rings(4, 4));
    const edit = addCopies(profile, [copyEdge(profile, 1, new Vector3(1, 0, 0), 50, true)]);
    // The copy lands on the near side of the second square, at x 150. Its corners serve as the
    // ends, so only the two joining edges are new.
    expect(countsOf(edit?.profile)).toEqual([8, 10, 0, 0]);
    const moved = typeInto(edit, 30);
    // At x 130 there are no corners to take, so two vertices and three edges are added to the
    // original 8 and 8.
    expect(countsOf(moved)).toEqual([10, 11, 0, 0]);
    expect(moved.getVertices().map(({ x, y, z }) => [x, y, z])).toEqual([...places, [130, 0, 0], [130, 0, 100]]);
  });

  test('stays straight across the outline of a hole, at a typed distance too', () => {
    // The hole spans 30 to 70 in x and z, so the copy crosses its outline at depth 35 and again at
    // 60.
    const hole = square(40).map(([x, y, z]): Point => [x + 30, y, z + 30]);
    const profile = makeProfile([...square(100), ...hole], rings(4, 4));
    const side = inward(sketch(), 0);
    const moved = typeInto(addCopies(profile, [copyEdge(profile, 0, side, 35, true)]), 60);
    // The first eight vertices belong to the two squares. Behind them come the two ends of the
    // copy and its two crossings with the hole, all at depth 60.
    const depths = moved
      .getVertices()
      .slice(8)
      .map(({ z }) => z);
    expect(depths).toEqual([60, 60, 60, 60].map((depth) => expect.closeTo(depth, 6)));
  });

  // On the square the far side is an edge that exists already. At the tip both ends of the copy
  // meet in one vertex, and an edge with equal ends is passed over.
  test.each([
    ['onto the far side of a square', square(100)],
    ['to the tip of a triangle', square(100).slice(0, 3)],
  ])('adds nothing when it is dragged %s', (_, points) => {
    const profile = makeProfile(points, ring(points.length));
    expect(addCopies(profile, [copyEdge(profile, 0, inward(sketch(), 0), 99, true)])).toBeUndefined();
  });

  test('cuts an arc twice beside its middle, and leaves it on its circle', () => {
    // Half a circle with radius 80 about (60, 0, 100). The joining edges at x 100 and x 0 cut it
    // at z of about 169 and 153, which makes three arcs.
    const arc: Point[] = [
      [140, 0, 100],
      [116.57, 0, 156.57],
      [-20, 0, 100],
    ];
    const profile = makeProfile([...square(100), ...arc], ring(4), [], [[4, 5, 6]]);
    const { profile: edited } =
      addCopies(profile, [copyEdge(profile, 2, new Vector3(0, 0, 1), 90, true)]) ?? expect.fail();
    expect([edited.getArcAmount(), lengthOfArcs(edited)]).toEqual([3, expect.closeTo(lengthOfArcs(profile), 0)]);
  });

  test('a straight chain leaves the plane to the whole sketch', () => {
    const places: Point[] = [
      [0, 0, 0],
      [50, 0, 0],
      [100, 0, 0],
      [100, 100, 0],
      [0, 100, 0],
    ];
    const profile = makeProfile(places, ring(5));
    // Sets the selection of every edge, so nothing stays selected from the call before.
    const select = (...ids: number[]) => {
      for (const { _ID } of profile.getEdges()) profile.getEdges()[_ID]._selected = ids.includes(_ID);
      return findPlaneVertices(profile, findSelectedChain(profile, ids[0])).toSorted();
    };
    // Edges 0 and 1 lie on one line, which fixes no plane, so all five vertices count. Edges 1 and
    // 2 meet at a corner and their own three are enough.
    expect([select(0, 1), select(1, 2)]).toEqual([
      [0, 1, 2, 3, 4],
      [1, 2, 3],
    ]);
  });

  test('a whole outline keeps its distance everywhere', () => {
    const profile = sketch();
    for (const edge of profile.getEdges()) edge._selected = true;
    const chain = findSelectedChain(profile, 1);
    expect(chain).toMatchObject({ isClosed: true });
    const copy = copyChain(profile, 1, chain ?? expect.fail(), inward(profile, 1), 15);
    const { profile: edited, selectedEdges = [] } = addCopies(profile, [copy]) ?? expect.fail();
    // Four new corners, four new sides and four joining edges; the sides alone are reported as
    // selected.
    expect([countsOf(edited), selectedEdges.length]).toEqual([[8, 12, 0, 0], 4]);
    const [a, b] = selectedEdges[0].map((vertex) => edited.getVertices()[vertex]);
    // A side of 100 loses 15 at both ends, which leaves 70.
    expect(a.distanceTo(b)).toBeCloseTo(70);
  });

  test('an open chain ends where nothing more is selected', () => {
    const profile = makeProfile(
      [0, 1, 2, 3, 4].map((at): Point => [at * 10, (at % 2) * 10, 0]),
      [0, 1, 2, 3].map((at): [number, number] => [at, at + 1]),
    );
    // A zigzag of four edges with the last one left out. Starting from that one finds no chain.
    for (const edge of profile.getEdges().slice(0, 3)) edge._selected = true;
    expect(findSelectedChain(profile, 1)?.vertexIds.toSorted()).toEqual([0, 1, 2, 3]);
    expect(findSelectedChain(profile, 3)).toBeUndefined();
  });
});

describe('vertices', () => {
  test('an arc becomes two on the same circle', () => {
    const profile = makeProfile(
      [
        [50, 0, 0],
        [0, 50, 0],
        [-50, 0, 0],
      ],
      [],
    );
    append(profile.getArcs(), Object.assign(new ProfileArc(), { vertexIds: [0, 1, 2] }));
    profile.drawGeometry();
    profile.computeVertexRings();
    // The place is about 49.5 from the centre, so it has to be moved out onto the circle of radius
    // 50.
    const split = addVertexToProfileEdge(profile, { kind: 'arc', id: 0 }, new Vector3(35, 35, 0));
    // Three vertices, the added one, and a middle for the new arc.
    expect(countsOf(split)).toEqual([5, 0, 0, 2]);
    for (const vertex of split.getVertices()) expect(vertex.length()).toBeCloseTo(50);
    const drawn = Array.from({ length: split.getPositions().length / 3 }, (_, at) =>
      new Vector3().fromArray(split.getPositions(), at * 3),
    );
    // The check on y catches an arc that runs the other way round: it would lie on the circle too,
    // but below the x axis.
    for (const point of drawn) expect([point.length(), point.y > -0.01]).toEqual([expect.closeTo(50, 2), true]);
  });

  // The new vertex has id 4. At 10.2 it is just past vertex 1 and must come behind it, although
  // that one is the nearest.
  test.each([
    [3, [0, 4, 1, 2, 3]],
    [10.2, [0, 1, 4, 2, 3]],
    [15, [0, 1, 4, 2, 3]],
    [20.2, [0, 1, 2, 4, 3]],
  ])('a spline gets one more at %d, between its neighbours there', (place, expected) => {
    const profile = makeProfile(
      [0, 10, 20, 30].map((x): Point => [x, 0, 0]),
      [],
    );
    append(profile.getSplines(), Object.assign(new ProfileSpline(), { vertexIds: [0, 1, 2, 3] }));
    // The place is looked up among the drawn segments, which have to exist before the vertex is
    // added.
    profile.drawGeometry();
    profile.computeVertexRings();
    const edited = addVertexToProfileEdge(profile, { kind: 'spline', id: 0 }, new Vector3(place, 0, 0));
    expect(edited.getSplines()[0].vertexIds).toEqual(expected);
  });

  // Vertex 0 is both the first and the last id, so without it another one has to take both places.
  // Five ids become four, with the first repeated at the end.
  test.each([0, 1])('a closed spline stays closed without its vertex %i', (vertex) => {
    const profile = makeProfile(square(100), [], [[0, 1, 2, 3, 0]]);
    const { vertexIds } = removeProfileVertex(profile, vertex)?.getSplines()[0] ?? expect.fail();
    expect([vertexIds.length, vertexIds[0]]).toEqual([4, vertexIds[3]]);
  });

  test('go one by one, or two become one', () => {
    // Removing a corner joins its neighbours, which leaves a triangle.
    expect(countsOf(removeProfileVertex(sketch(), 2))).toEqual([3, 3, 0, 0]);
    expect(countsOf(collapseProfileVertices(sketch(), 0, 1, 'start', 0)?.profile)).toEqual([3, 3, 0, 0]);
    expect(countsOf(collapseProfileVertices(sketch(), 0, 1, 'both', 2)?.profile)).toEqual([4, 4, 0, 0]);
    const line = makeProfile(
      [
        [0, 0, 0],
        [10, 0, 0],
      ],
      [[0, 1]],
    );
    // A single edge would leave nothing of the sketch, so both edits answer undefined.
    expect(collapseProfileVertices(line, 0, 1, 'start', 0)).toBeUndefined();
    expect(removeProfileVertex(line, 0)).toBeUndefined();
  });
});

test('remembered edges are found again, whichever way they run', () => {
  // The first edge is given backwards, and both are remembered from separate copies of the square.
  const [first, second] = [
    rememberEdges(new Profile(sketch()), [[1, 0]]),
    rememberEdges(new Profile(sketch()), [[2, 3]]),
  ];
  expect(findEdges(new Profile(sketch()), joinMemories(first, second))).toEqual([0, 2]);
});

test('a sketch comes back from its plain values, with its parts', () => {
  const profile = sketch();
  profile.getEdges()[3]._groupID = 1;
  const split = addVertexToProfileEdge(
    profile,
    { kind: 'edge', id: 3 },
    new Vector3().lerpVectors(...ends(profile, 3), 0.5),
  );
  // Both halves take the place and the group of edge 3.
  expect(split.getEdges().map(({ _groupID }) => _groupID)).toEqual([0, 0, 0, 1, 1]);
  // The profile handed in is the one before the split, so the fifth vertex and edge can only come
  // from the values. The structured clone shows that these are plain enough to be copied.
  const again = buildSketch(structuredClone(readSketchData(split)), profile);
  expect(readSketchData(again)).toEqual(readSketchData(split));
});

function ends(profile: ProfileGeometry, edgeId: number): [Vector3, Vector3] {
  const { a, b } = profile.getEdges()[edgeId];
  return [profile.getVertices()[a], profile.getVertices()[b]];
}
