/*
 * Draws lines, splines, arcs and circles through simulated clicks, drags and typed values, then
 * checks what the mirror adds to the geometry. Symmetry is switched on before the first click,
 * except where the switch itself is tested. With the axis 'x' an image has the opposite x, so a
 * point at x = 0 is its own image and both halves can share it.
 */
import { expect, test } from 'vitest';
import { distance, startSketch } from '../../tests/kernel/sketching';
import type { DrawingModeId } from './contracts';

test('symmetry draws each line twice, and joins them at the mirror', () => {
  const { click, drawing, points, edges } = startSketch();
  drawing.setSymmetry({ symmetry: true, symmetryAxis: 'x' });
  click([0.6, 0], [40, 0], [40, 40]);
  // The click at 0.6 lands on the mirror at 0 and gives one shared point; the other two clicks
  // give two each, so 1 + 2 × 2 = 5 points and 2 × 2 = 4 edges.
  expect(points().map(([x]) => x)).toEqual([0, 40, -40, 40, -40]);
  expect(edges().length).toBe(4);
});

test.each<DrawingModeId>(['lineDrawing', 'splineDrawing'])(
  '%s: a change of symmetry ends it, and an undo goes on from it only with the symmetry that it had',
  (mode) => {
    const { click, drawing, geometry, points } = startSketch(mode);
    const setSymmetry = (symmetry: boolean) => drawing.setSymmetry({ symmetry, symmetryAxis: 'x' });
    // Stands in for an undo: the drawing takes up the geometry again, and a last point that isn't
    // null means that the next click would go on from it.
    const isOpenAfterUndo = () => {
      drawing.updatePrevDataFromGeometry();
      return drawing.mode?._lastPoint !== null;
    };
    click([20, 0], [40, 0]);
    // The line was begun without symmetry, so setting it to false changes nothing and the last
    // point stays.
    setSymmetry(false);
    expect(drawing.mode?._lastPoint).not.toBeNull();
    setSymmetry(true);
    expect(isOpenAfterUndo()).toBe(false);
    setSymmetry(false);
    expect(isOpenAfterUndo()).toBe(true);
    setSymmetry(true);
    click([0, 60]);
    setSymmetry(false);
    expect(isOpenAfterUndo()).toBe(false);
    setSymmetry(true);
    click([40, 40], [60, 40]);
    // 20 and 40 are the first line, which has no image; 40 and 60 with -40 and -60 are the second.
    // The lone click at x = 0 leaves no point behind. One curve and a mirrored pair make 3.
    expect(points().map(([x]) => x)).toEqual([20, 40, 40, 60, -40, -60]);
    expect(geometry().getEdgeAmount() + geometry().getSplineAmount()).toBe(3);
    expect(isOpenAfterUndo()).toBe(true);
  },
);

test('with symmetry, each point of a slowly dragged spline has its image', () => {
  const { drawing, geometry, points } = startSketch('splineDrawing');
  drawing.setSymmetry({ symmetry: true, symmetryAxis: 'x' });
  drawing.press({ clientX: 0, clientY: 0 });
  for (let x = 5; x < 30; x++) drawing.drag({ clientX: x, clientY: x });
  drawing.release();
  const [own, mirrored] = geometry().getSplines();
  // Adding 0 turns -0 into 0, which `toEqual` tells apart; the first point lies at x = 0, and 0 *
  // -1 is -0.
  const places = (ids: readonly number[], side: number) => ids.map((id) => points()[id][0] * side + 0);
  // One point from the press and 25 from the drags, x = 5 to 29.
  expect(own.vertexIds).toHaveLength(26);
  expect(places(mirrored.vertexIds, -1)).toEqual(places(own.vertexIds, 1));
});

test('with symmetry, each span of a spline cuts lines as its image does, also after an undo', () => {
  const { click, drawing, edges, geometry, points } = startSketch();
  drawing.setSymmetry({ symmetry: true, symmetryAxis: 'x' });
  for (const x of [40, 80, 120]) {
    click([x, -50], [x, 50]);
    // Ends the line, so that the next pair of clicks doesn't join onto it.
    drawing.pressEscape();
  }
  drawing.activateMode('splineDrawing');
  click([20, 0], [60, 5], [100, 0]);
  drawing.updatePrevDataFromGeometry();
  click([140, 5]);
  const [own, image] = geometry()
    .getSplines()
    .map(({ vertexIds }) => vertexIds.map((id) => points()[id]));
  expect(own.map(([x]) => x)).toEqual([20, 40, 60, 80, 100, 120, 140]);
  expect(image).toEqual(own.map(([x, ...rest]) => [-x, ...rest]));
  // Three lines and their images are six, and each is cut once, in two.
  expect(edges()).toHaveLength(12);
});

// Each row holds x and z of start, middle and end, then the number of arcs left: one cut halves
// the arc and its image (4), two cuts give three pieces each (6).
test.each([
  ['crosses its image', [35, 0, 3, -34, -27, 0], 4],
  ['runs along its image for a while', [39, 0, 0, -14, -32, 0], 4],
  ['crosses its image twice', [5, 20, -40, 0, 10, -30], 6],
  ['is its own image', [30, 0, 0, -30, -30, 0], 1],
])('with symmetry, an arc that %s leaves no piece on another', (_, [x1, z1, x2, z2, x3, z3], pieces) => {
  const { click, drawing, geometry, points } = startSketch('arcDrawing', { type: '3point', edges: 20 });
  drawing.setSymmetry({ symmetry: true, symmetryAxis: 'x' });
  click([x1, z1], [x2, z2], [x3, z3]);
  const ends = geometry()
    .getArcs()
    .flatMap(({ vertexIds: [start, , end] }) => [points()[start][0], points()[end][0]]);
  // What isn't an end of the drawn arc or of its image is a cut, and cuts may only lie at x = 0.
  const meetings = ends.filter((x) => ![x1, -x1, x3, -x3].includes(x));
  expect(geometry().getArcAmount()).toBe(pieces);
  expect(new Set(meetings)).toEqual(new Set(pieces > 1 ? [0] : []));
});

test('with symmetry, an arc whose middle is typed just beside the mirror meets its image in one point', () => {
  const { type, enter, drawing, geometry } = startSketch('arcDrawing', { type: '3point', edges: 15 });
  drawing.setSymmetry({ symmetry: true, symmetryAxis: 'x' });
  for (const [x, z] of [
    [40, 0],
    [-4, -30],
    [-33, 0],
  ]) {
    type('x', x);
    type('z', z);
    enter();
  }
  const ends = geometry()
    .getArcs()
    .flatMap(({ vertexIds: [start, , end] }) => [start, end]);
  // Four outer ends and one shared vertex at the mirror; a second meeting point would make it 6.
  expect(new Set(ends).size).toBe(5);
});

test('an arc that lies in the mirror is drawn once', () => {
  const { click, drawing, floor, geometry } = startSketch('arcDrawing', { type: '3point', edges: 20 });
  drawing.setSymmetry({ symmetry: true, symmetryAxis: 'y' });
  // Heights mirror at half the grid size, so the floor is moved there and the arc coincides with
  // its image.
  floor.setOffsetAndRotation(350, 0, 0);
  click([30, 0], [0, -30], [-20, 0]);
  expect(geometry().getArcAmount()).toBe(1);
});

test('beside the mirror, a step of length stays whole', () => {
  const { click, drawing, points } = startSketch();
  drawing.setSymmetry({ symmetry: true, symmetryAxis: 'x' });
  drawing.snapSettings = { ...drawing.snapSettings, autoPrecision: true, decimalPrecision: 10 };
  // The pointer is √(19.5² + 23²) ≈ 30.15 from the start, so the expected 30 is a rounded length.
  click([20, 0], [0.5, 23]);
  const [from, to] = [points().find(([x]) => x === 20) ?? [], points().find(([x]) => Math.abs(x) < 2) ?? []];
  expect(distance(from, to)).toBeCloseTo(30, 2);
});

test('a small circle keeps its mirrored twin whole', () => {
  const { click, drawing, points } = startSketch('circleDrawing', { edges: 60 });
  drawing.setSymmetry({ symmetry: true, symmetryAxis: 'x' });
  click([40, 0], [43, 0]);
  expect(points().length).toBe(120);
});
