/*
 * Checks the camera maths in numbers, without drawing: named sides, orbiting, panning, zooming,
 * marker sizes and the split into several views. Cameras come from a fresh Viewport for each use,
 * so no test inherits a moved one. They start at (700, 700, 700) and aim at the origin, which many
 * expected numbers rest on.
 */
import { Object3D, Vector3 } from 'three';
import { describe, expect, test } from 'vitest';
import { directionOfSide } from './cameraSides';
import { orbit, pan, zoomOrthographic, zoomPerspective } from './cameraSteps';
import { markerScale } from './markerScale';
import { Viewport } from './viewport';

const makeCamera = () => new Viewport().getActiveCamera();

/**
 * Measures an upright line from the origin in normalized device coordinates, where the whole
 * picture is 2 high.
 */
function projectedHeight(camera = makeCamera(), length = 100): number {
  const [low, high] = [0, length].map((y) => new Vector3(0, y, 0).project(camera));
  return high.y - low.y;
}

test('every side is one unit away; corners look down at 45 degrees', () => {
  const words = [
    ['', 'top', 'bottom'],
    ['', 'front', 'back'],
    ['', 'left', 'right'],
  ];
  const capital = (word: string) => word.charAt(0).toUpperCase() + word.slice(1);
  // Three choices on three axes make 27 combinations; dropping the empty one leaves 26. The first
  // word stays in lower case, as in "topFrontLeft", because names are split at capitals.
  const sides = words[0]
    .flatMap((y) => words[1].flatMap((z) => words[2].map((x) => [y, z, x].filter(Boolean))))
    .filter((parts) => parts.length > 0)
    .map(([first, ...others]) => first + others.map(capital).join(''));
  expect(sides).toHaveLength(26);
  for (const side of sides) expect(directionOfSide(side)?.length()).toBeCloseTo(1, 12);
  // Both slants apply to x and z, 0.7071 * 0.7071 = 0.5, but only one to y, which keeps the length
  // at 1.
  expect(directionOfSide('topFrontLeft')?.toArray()).toEqual(
    [-0.5, Math.SQRT1_2, 0.5].map((at) => expect.closeTo(at, 12)),
  );
  expect(directionOfSide('sideways')).toBeUndefined();
});

describe('the two projections', () => {
  test('show the same size at the aim point, whatever the distance', () => {
    const camera = makeCamera();
    camera.position.set(0, 0, 900);
    camera.lookAt(camera._lookAt);
    // Projecting reads the camera's matrices, which lookAt alone does not bring up to date.
    camera.updateMatrixWorld();
    camera.updateProjectionMatrix();
    const inPerspective = projectedHeight(camera, 1);
    camera.normalizePositionAndZoom();
    camera.toOrthographic();
    expect(projectedHeight(camera, 1)).toBeCloseTo(inPerspective, 4);
    expect([camera.isPerspectiveCamera, camera.isOrthographicCamera]).toEqual([false, true]);
  });

  test('are both taken over by an exact copy', () => {
    const camera = makeCamera();
    camera.position.set(100, 200, 300);
    camera.lookAt(0, 10, 0);
    camera.zoom = 3;
    camera.toOrthographic();
    camera.updateMatrixWorld();
    const copy = camera.makeExactCopy(800, 600);
    // Compared without tolerance: the copy must have the very same numbers, not close ones.
    expect(copy.projectionMatrix.elements).toEqual(camera.projectionMatrix.elements);
    expect(copy.matrixWorld.elements).toEqual(camera.matrixWorld.elements);
  });
});

test('turning keeps the distance and never passes over the pole', () => {
  const camera = makeCamera();
  const center = new Vector3(100, 0, 0);
  const distance = camera.position.distanceTo(center);
  // The polar angle starts near 0.92 and loses 0.5 a step, so the second step would cross the
  // pole. It is clamped there, and the later steps only turn the azimuth.
  for (let step = 0; step < 10; step++) orbit(camera, { x: 0.3, y: -0.5 }, center);
  expect(camera.position.distanceTo(center)).toBeCloseTo(distance, 6);
  // The centre lies at height 0, so a camera right above it is as high as it is far away.
  expect(camera.position.y).toBeCloseTo(distance, 3);
  expect(camera._lookAt).toEqual(center);
});

test('zooming stops before the target, at ten workspaces, and at a zoom of 1000', () => {
  const camera = makeCamera();
  const toTarget = camera.position.clone().negate();
  // This would leave a distance of 2, less than the 3 that must remain.
  expect(zoomPerspective(camera, toTarget, toTarget.length() - 2)).toBe(false);
  // Cloned because setLength changes the vector itself, and toTarget is needed again below.
  expect(zoomPerspective(camera, toTarget.clone().setLength(6000), -1)).toBe(false);
  expect(camera.position.toArray()).toEqual([700, 700, 700]);
  expect(zoomPerspective(camera, toTarget, toTarget.length() * 0.05)).toBe(true);
  // Five percent of the way to the origin: 700 - 35 = 665. The aim moves along, from 0 to -35.
  expect(camera.position.x).toBeCloseTo(665, 6);
  camera.zoom = 990;
  // 990 * 1.05 = 1039.5 is over the limit, and the refusal must leave both zoom and aim alone.
  expect(zoomOrthographic(camera, toTarget, 0.05)).toBe(false);
  expect([camera.zoom, camera._lookAt.x]).toEqual([990, expect.closeTo(-35, 6)]);
});

test.each([0.005, 0.05, 0.25, -0.2])('a parallel view zooms by %d about the point that is meant', (change) => {
  const camera = makeCamera();
  camera.toOrthographic();
  // This point is as deep in the picture as the aim, since (200, 0, -200) is at right angles to
  // the view direction. Moving towards it is purely sideways, so its projected depth stays the
  // same as well.
  const target = new Vector3(200, 0, -200);
  const before = target.clone().project(camera);
  // For a change of 0.25 the aim moves by 0.25 / 1.25 = 0.2 of the way, 40 of 200 in x; the
  // remaining 160 at 1.25 times the zoom look like 200 again.
  expect(zoomOrthographic(camera, target.clone().sub(camera._lookAt), change)).toBe(true);
  expect(camera.zoom).toBeCloseTo(1 + change, 9);
  expect(target.clone().project(camera).distanceTo(before)).toBeCloseTo(0, 6);
});

test('panning moves the camera and its aim alike, less the closer it is zoomed', () => {
  const camera = makeCamera();
  camera.zoom = 2;
  const before = camera.position.clone();
  pan(camera, new Vector3(10, 0, 0));
  // The vector is divided by the zoom: 10 / 2 = 5.
  expect(camera.position.distanceTo(before)).toBeCloseTo(5, 9);
  expect(camera._lookAt.length()).toBeCloseTo(5, 9);
});

test.each([
  ['parallel', 1, 0, 2.78],
  ['parallel and near', 5, 0, 0.171],
  ['perspective', 1, 230, 1],
  ['perspective from afar', 1, 1000, 2.5],
])('markers keep their apparent size: %s', (_, zoom, distance, expected) => {
  const camera = makeCamera();
  camera.zoom = zoom;
  camera.position.set(0, 0, distance);
  // A distance of 0 in the table marks the parallel cases.
  if (distance === 0) camera.toOrthographic();
  expect(markerScale(camera, new Object3D(), 230)).toBeCloseTo(expected, 2);
});

describe('several views', () => {
  const views = (amount: number) => {
    const viewport = new Viewport();
    viewport.setAmount(amount);
    viewport.populateFromAmount();
    return viewport;
  };

  test('a point on the border belongs to the right view, stretched it belongs to the left one', () => {
    const viewport = views(2);
    expect(viewport.getVieportIndexFromMouseClick(400, 300)).toBe(1);
    // Each view is half as wide as the picture, so x is doubled: 400 becomes 800, the right edge
    // of the left view.
    expect(viewport.calculateOffset(400, 300)).toEqual({ x: 800, y: 300 });
    expect(viewport.getVieportIndexFromMouseClick(-1, 300)).toBe(-1);
    // Outside the views the index is -1, yet a camera is still returned, the first one, and the
    // offset stays unscaled.
    expect(viewport.getActiveCamera(-1, 300)).toBe(viewport.views[0].camera);
    expect(viewport.calculateOffset(-1, 300)).toEqual({ x: -1, y: 300 });
  });

  test('a drag stays in its view wherever it leads', () => {
    const viewport = views(2);
    viewport.isHeld = true;
    expect(viewport.getActiveCamera(500, 300)).toBe(viewport.views[0].camera);
    // 500 lies in the right half, but while held it is still measured in the left view, so it may
    // run past that view's edge at 800.
    expect(viewport.calculateOffset(500, 300)).toEqual({ x: 1000, y: 300 });
  });

  test('stored amounts that no layout has become the nearest', () => {
    // Fractions are rounded, too large amounts end at 4, and zero or NaN give a single view.
    expect([0, 2.6, 9, Number.NaN].map((amount) => views(amount).views.length)).toEqual([1, 3, 4, 1]);
  });

  test('the dividers show which view is active', () => {
    const viewport = views(3);
    const line = () => ({ style: { background: '' } });
    // Plain objects stand in for page elements, as only their background is read here.
    viewport.dividers = { slider: line(), first: line(), second: line(), third: line() };
    viewport.highlightView(1);
    // The divider moves after the highlighting, so the 30% expected below shows that the colours
    // follow the move.
    viewport.setTopDivider(0.3);
    const { slider, first, second } = viewport.dividers;
    expect(viewport.views.map(({ top, height }) => [top, height])).toEqual([
      [0, 1],
      [0, 0.3],
      [0.3, 0.7],
    ]);
    expect(second.style.background).toBe('linear-gradient(to bottom, #7ebde6, #7ebde6 30%, #d0d0d0, #d0d0d0 70%)');
    expect([slider.style.background, first.style.background]).toEqual(['#7ebde6', '#d0d0d0']);
  });
});
