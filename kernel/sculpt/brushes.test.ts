/*
 * Drives the brushes with simulated pointer strokes on small meshes and checks the shape that
 * results. The sheet makes single stamps measurable against worked figures, while the ball serves
 * for mirroring, locked stamps, refinement and failures. Most strokes run through the studio's
 * app, so its count of undo steps and its list of failures are checked along with the vertices.
 * Each test opens its own studio, because a stroke changes the geometry in place.
 */
import { Vector3 } from 'three';
import { describe, expect, test, vi } from 'vitest';
import { makeBox, makeGeometry, prepare } from '../../tests/kernel/meshes';
import { type Offset, pointerAt, SculptStudio } from '../../tests/kernel/sculptStudio';
import { checkSolid } from '../base/solidCheck';
import { SphereGeometry } from '../shapes/sphere';
import { addAlpha } from './alphaStamps';
import type { BrushName } from './brushManager';
import { makeDynamic } from './sculptedMesh';
import { laplacianSmooth } from './smoothing';
import { MASK, paintOf, refreshAround } from './vertexLists';

const CELLS = 40;
/**
 * All brushes but MASKING, which changes the mask weights and not the positions that these tests
 * compare.
 */
const DEFORMING = ['BRUSH', 'FLATTEN', 'INFLATE', 'SMOOTH', 'CREASE', 'MOVE', 'DRAG', 'PINCH', 'TWIST'] as const;
const BENT_STROKE: [Offset, ...Offset[]] = [
  [60, 0],
  [85, 0],
  [85, -25],
];

/**
 * Index of the sheet's vertex at (x, y), both from -20 to 20. Rows hold 41 vertices, so the origin
 * is 20 * 41 + 20 = 840 and (5, 0) is 845.
 */
const gridVertex = (x: number, y = 0) => (y + CELLS / 2) * (CELLS + 1) + x + CELLS / 2;

/** A sheet of unit quads around the origin, facing the eye. */
async function openSheet(): Promise<SculptStudio> {
  const side = CELLS + 1;
  const vertices = Array.from({ length: side * side }, (_, at) => [(at % side) - 20, Math.floor(at / side) - 20, 0]);
  const quads = Array.from({ length: CELLS * CELLS }, (_, cell) => {
    // A row has one vertex more than it has cells, so each finished row skips one: cell 40 starts
    // at vertex 41, the first of the second row.
    const first = cell + Math.floor(cell / CELLS);
    return [first, first + 1, first + side + 1, first + side];
  });
  return new SculptStudio(await makeGeometry(vertices.flat(), quads.flat()), 100);
}

const openBall = async (segments = 64) =>
  new SculptStudio(await prepare(await new SphereGeometry(50, segments, segments / 2)));

function setMask({ geometry }: SculptStudio, weight: number): void {
  const { materials } = paintOf(geometry);
  // The weight is one of three values per vertex, hence the step of 3. At 0 a vertex stays where
  // it is, at 1 it follows the brush in full.
  for (let at = MASK; at < materials.length; at += 3) materials[at] = weight;
}

/** One stamp of radius 10 at the origin. */
function stampOnce(studio: SculptStudio, name: BrushName, values = {}, options = {}): void {
  const brush = studio.choose(name, { _radius: studio.pixelsOf(10), _intensity: 1, ...values }, options);
  studio.app.onDeviceDown(pointerAt([0, 0]));
  // The press alone makes no stamp, as the pointer has not yet moved past the spacing. This call
  // makes exactly one at the pointer, except with brushes that grab, for which it does nothing.
  brush.updateContinuous();
  studio.app.onDeviceUp();
}

describe('one stamp of radius 10 on a sheet', () => {
  // The figures are the height at the centre, the height half-way to the rim, and the x of that
  // half-way vertex, which began at 5. There falloff(0.5) = (1.5 - 4) * 0.125 + 1 = 0.6875, so it
  // rises 0.6875 where the centre rises 1, and a mask of 0.5 halves both. Crease and pinch also
  // draw it inwards, by 0.35 and 0.25 of the falloff: 0.2406 and 0.1719.
  test.each<[BrushName, object, object, number, number[]]>([
    ['BRUSH', {}, { _clay: false }, 1, [1, 0.6875, 5]],
    ['BRUSH', {}, { _clay: true }, 1, [1, 0.6875, 5]],
    ['BRUSH', { _negative: true }, { _clay: false }, 0.5, [-0.5, -0.34375, 5]],
    ['BRUSH', { _negative: true }, { _clay: true }, 0.5, [-0.5, -0.34375, 5]],
    ['CREASE', {}, {}, 1, [0.7, 0.1075, 5 - 0.2406]],
    ['PINCH', {}, {}, 1, [0, 0, 5 - 0.1719]],
  ])('%s %o %o under mask %d', async (name, values, options, mask, figures) => {
    const studio = await openSheet();
    setMask(studio, mask);
    stampOnce(studio, name, values, options);
    const points = studio.listPoints();
    const [centre, halfway] = [points[gridVertex(0)], points[gridVertex(5)]];
    expect([centre.z, halfway.z, halfway.x]).toEqual(figures.map((figure) => expect.closeTo(figure, 3)));
  });

  test('inflate raises like the standard brush, before it evens out the faces', async () => {
    const studio = await openSheet();
    stampOnce(studio, 'INFLATE');
    const heights = [0, 5].map((x) => studio.listPoints()[gridVertex(x)].z);
    expect(heights).toEqual([expect.closeTo(1, 2), expect.closeTo(0.6875, 2)]);
  });

  test('the mask and a twist fade towards the rim', async () => {
    const studio = await openSheet();
    studio.choose('TWIST', { _radius: studio.pixelsOf(10) });
    studio.stroke([0, 0], [50, 0], [0, -50]);
    const { x, y } = studio.listPoints()[gridVertex(5)];
    // The pointer goes a quarter turn around the press, and half-way to the rim 90 * 0.6875 =
    // 61.875 degrees of it arrive. The vertex keeps its distance of 5, so the mask below is again
    // measured at half the radius.
    expect((Math.atan2(y, x) * 180) / Math.PI).toBeCloseTo(61.875, 2);
    stampOnce(studio, 'MASKING');
    expect(paintOf(studio.geometry).materials[gridVertex(5) * 3 + MASK]).toBeCloseTo(0.293, 3);
  });

  test('flatten lowers a bump and leaves a dent', async () => {
    const studio = await openSheet();
    const [bump, dent] = [gridVertex(3), gridVertex(-3)];
    studio.geometry.getVertices()[bump * 3 + 2] = 1;
    studio.geometry.getVertices()[dent * 3 + 2] = -1;
    // The heights were written straight into the array, so what is derived from them has to be
    // renewed before the brush picks.
    refreshAround(studio.geometry, [bump, dent]);
    stampOnce(studio, 'FLATTEN');
    expect(studio.listPoints()[bump].z).toBeLessThan(0.2);
    expect(studio.listPoints()[dent].z).toBe(-1);
  });
});

test.each([
  ['hidden', { _visible: false }, true],
  ['locked', { _locked: true }, false],
])('a %s part in front of the others is not moved', async (_, state, isHitThrough) => {
  const square = (height: number) => [-3, -3, height, 3, -3, height, 3, 3, height, -3, 3, height];
  // Vertices 0 to 3 form the upper square and 4 to 7 the lower one, straight beneath it.
  const geometry = await makeGeometry([...square(1), ...square(0)], [0, 1, 2, 3, 4, 5, 6, 7], [0, 1, 1, 0]);
  geometry._groupObject.populateChildrenFromIndex(1);
  Object.assign(geometry._groupObject._children[1], state);
  stampOnce(new SculptStudio(geometry, 100), 'BRUSH', {}, { _clay: false });
  const heights = Array.from(geometry.getVertices()).filter((_, at) => at % 3 === 2);
  expect(heights.slice(0, 4)).toEqual([1, 1, 1, 1]);
  // The smallest height is above 0 only if all four lower corners rose. A hidden part lets the
  // pick through to them; a locked one stops it, and they stay at 0.
  expect(Math.min(...heights.slice(4)) > 0).toBe(isHitThrough);
});

test('stamps follow the way of the pointer, or the clock when asked to', async () => {
  // Only the interval functions are faked; other timers stay real, so awaiting the sheet is not
  // held up.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const studio = await openSheet();
  const stamp = vi.spyOn(studio.choose('BRUSH'), 'makeStroke');
  studio.stroke([0, 0]);
  expect([stamp.mock.calls.length, studio.steps]).toEqual([0, 0]);
  studio.stroke([-50, 0], [50, 0]);
  // The spacing is 0.15 * 20 = 3 pixels, and 100 pixels of way hold 33 whole spacings. The press
  // without a move added neither a stamp nor an undo step.
  expect([stamp.mock.calls.length, studio.steps]).toEqual([33, 1]);

  stamp.mockClear();
  studio.choose('BRUSH', {}, { _continuous: true });
  studio.app.onDeviceDown(pointerAt([0, 0]));
  vi.advanceTimersByTime(500);
  studio.app.onDeviceUp();
  vi.advanceTimersByTime(500);
  vi.useRealTimers();
  // With -1 digits the count may differ from 30 by less than 5. The half second after the release
  // must therefore add nothing, or there would be about 60.
  expect(stamp.mock.calls.length).toBeCloseTo(30, -1);
});

test.each(DEFORMING)('%s stays under its stroke, mirrors it, and leaves what is masked', async (name) => {
  const studio = await openBall();
  const before = studio.readVertices();
  studio.choose(name, {}, { _symmetry: true });
  // With all weights at 0 the stroke must change nothing, so the same snapshot still serves for
  // the second stroke.
  setMask(studio, 0);
  studio.stroke(...BENT_STROKE);
  expect(studio.listMoved(before)).toEqual([]);

  setMask(studio, 1);
  studio.stroke(...BENT_STROKE);
  const moved = studio.listMoved(before);
  expect(moved.length).toBeGreaterThan(4);
  // The stroke runs on the front right. With its mirror image it must reach neither the back, nor
  // the strip around the mirror plane, nor the lower part of the ball.
  expect(moved.filter(({ x, y, z }) => z < 10 || Math.abs(x) < 8 || y < -12)).toEqual([]);
  const [start, now] = [studio.listPoints(before), studio.listPoints()];
  const mirror = (point: Vector3) => point.clone().setX(-point.x);
  for (const point of moved) {
    // Vertices are matched by where they began: the point and its reflection are looked up in the
    // old positions, and their new positions must mirror each other too.
    const [own, twin] = [point, mirror(point)].map((at) => now[start.findIndex((one) => one.distanceTo(at) < 1e-3)]);
    expect(mirror(own).distanceTo(twin)).toBeLessThan(0.1);
  }
  expect(studio.failures).toEqual([]);
});

test('a move back to the press leaves the shape, and culling spares the back of a thin plate', async () => {
  const studio = await openBall();
  const vertices = studio.geometry.getVertices();
  // Flattens the ball of radius 50 to a plate reaching from -1 to 1 in z, so that a brush on the
  // front has the back within its radius as well. The sculpting data is then built anew from the
  // changed positions.
  for (let at = 2; at < vertices.length; at += 3) vertices[at] /= 50;
  studio.geometry.initSculptingData();
  const before = studio.readVertices();
  studio.choose('MOVE');
  studio.stroke([0, 0], [40, 30], [0, 0]);
  expect(studio.listMoved(before)).toEqual([]);
  studio.choose('BRUSH', {}, { _culling: true });
  studio.stroke([0, 0], [20, 0]);
  expect(new Set(studio.listMoved(before).map(({ z }) => Math.sign(z)))).toEqual(new Set([1]));
});

test.each([false, true])('a locked stamp takes the place of the one before; dynamic: %s', async (isDynamic) => {
  // Names are shared by the whole module, so the second run gets "white1"; the id must be read
  // from the stamp and not assumed.
  const { _name: id } = addAlpha(new Uint8Array(16).fill(255), 4, 4, 'white');
  const shapeAfter = async (...way: Offset[]) => {
    const studio = await openBall(32);
    if (isDynamic) makeDynamic(studio.geometry);
    studio.choose('BRUSH', {}, { _lockPosition: true, _alpha: { id } });
    studio.stroke([3, 2], ...way);
    expect([studio.steps, studio.failures]).toEqual([1, []]);
    // Compared as sorted text, so the order of the vertices does not matter, only where they lie
    // to nine decimals.
    return studio
      .listPoints()
      .map((point) =>
        point
          .toArray()
          .map((value) => value.toFixed(9))
          .join(),
      )
      .sort();
  };
  // A locked stamp is as large as the pointer's distance from the press. Going out to 80 pixels
  // and back to 40 must leave the same surface as going to 40 at once, with nothing remaining of
  // the larger stamp.
  expect(await shapeAfter([83, 2], [43, 2])).toEqual(await shapeAfter([43, 2]));
});

test('dynamic topology refines along the stroke only, and the ball stays closed and easy to hit', async () => {
  const studio = await openBall(32);
  const { geometry, mesh, app } = studio;
  makeDynamic(geometry);
  const count = geometry.getVertexAmount();
  studio.choose('BRUSH', { _radius: 12 });
  studio.stroke([-40, 5], [40, 15]);
  const points = studio.listPoints();
  expect(points.length).toBeGreaterThan(count + 100);
  // New vertices are appended behind the first count ones, so the slice holds just those that
  // refining added.
  expect(points.slice(count).filter(({ z }) => z < 20)).toEqual([]);
  const faces = geometry.getFaces().slice(0, geometry.getFaceAmount() * 4);
  const solid = checkSolid(studio.readVertices(), faces);
  // Vertices minus edges plus faces is 2 for a closed surface without holes, such as a ball.
  expect([solid.closed, solid.outward, solid.vertices - solid.edges + solid.faces]).toEqual([true, true, 2]);
  for (let face = 0; face < solid.faces; face++) {
    const middle = new Vector3();
    for (const vertex of faces.subarray(face * 4, face * 4 + 3)) middle.addScaledVector(points[vertex], 1 / 3);
    // A ray from outside towards the middle of each face must hit at that middle. This shows that
    // the search structure still finds the faces that were split or added.
    app._picking.intersectionRayMesh(mesh, middle.clone().multiplyScalar(2), middle);
    expect(app._picking.getIntersectionPoint().distanceTo(middle)).toBeLessThan(1e-6);
  }
});

test.each([false, true])('a failing stamp takes its stroke back; dynamic: %s', async (isDynamic) => {
  const studio = await openBall(32);
  if (isDynamic) makeDynamic(studio.geometry);
  const before = [studio.readVertices(), studio.geometry.getFaceAmount()];
  const brush = studio.choose('BRUSH');
  studio.app.onDeviceDown(pointerAt([0, 0]));
  studio.app.onDeviceMove(pointerAt([30, 0]));
  // Set up only after the first move, so real stamps have already changed the mesh and there is
  // something to take back.
  vi.spyOn(brush, 'stroke').mockImplementation(() => {
    throw new Error('Out of memory');
  });
  for (const x of [60, 90]) studio.app.onDeviceMove(pointerAt([x, 0]));
  studio.app.onDeviceUp();
  expect([studio.readVertices(), studio.geometry.getFaceAmount()]).toEqual(before);
  // Two moves follow, yet one failure is listed: after the first the stroke is over, and the
  // second move stamps no more. No undo step remains.
  expect([studio.steps, studio.failures.length]).toEqual([0, 1]);
});

test('a border is smoothed along itself only', async () => {
  const { geometry } = await openSheet();
  const smoothed = new Float64Array(3);
  // Vertex (3, -20) lies on the lower border, and its border neighbours at x 2 and 4 average to
  // its own place. If the inner neighbour (3, -19) counted too, y would rise above -20.
  laplacianSmooth(geometry, [gridVertex(3, -20)], smoothed);
  expect([...smoothed]).toEqual([3, -20, 0]);
});

test('smoothing all shrinks a cube, unless it is masked', async () => {
  const studio = new SculptStudio((await makeBox(100)).geometry);
  const widthAfterSmoothing = () => {
    studio.app.runAsStroke(studio.app._sculpt.getTool('SMOOTH'), (brush) => brush.smoothAll(0.2));
    return studio.geometry.boundingBox?.getSize(new Vector3()).x;
  };
  expect(widthAfterSmoothing()).toBeCloseTo(75.11, 2);
  setMask(studio, 0);
  // The width is still that of the first smoothing; without the mask, a second pass would shrink
  // the cube further.
  expect(widthAfterSmoothing()).toBeCloseTo(75.11, 2);
});

test.each([false, true])('no brush spoils an open mesh with odd faces; dynamic: %s', async (isDynamic) => {
  // A fan of four triangles, a fin on one of its edges, a face without area and a vertex without faces.
  const vertices = [0, 0, 0, 20, 0, 0, 0, 20, 0, -20, 0, 0, 0, -20, 0, 5, 0, -9, 10, 0, 0, 1, 1, 1];
  // The -1 fills the fourth place of a triangle. Edge 0-1 belongs to four faces, among them the
  // fin with vertex 5 and the flat face whose vertex 6 lies on that edge; vertex 7 is in no face.
  const faces = [0, 1, 2, -1, 0, 2, 3, -1, 0, 3, 4, -1, 0, 4, 1, -1, 0, 1, 5, -1, 0, 6, 1, -1];
  for (const name of DEFORMING) {
    const studio = new SculptStudio(await makeGeometry(vertices, faces), 100);
    if (isDynamic) makeDynamic(studio.geometry);
    studio.choose(name, { _radius: 90, _intensity: 1 });
    studio.stroke([0, 0], [40, 0], [0, -40]);
    // Means and normals over such faces can divide by zero, and one NaN would spread through the
    // positions. The name is compared along with them so that a failure tells which brush it was.
    expect([name, studio.readVertices().every(Number.isFinite), studio.failures]).toEqual([name, true, []]);
  }
});
