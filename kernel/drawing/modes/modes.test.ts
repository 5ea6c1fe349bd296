import { describe, expect, test } from 'vitest';
import { distance, startSketch } from '../../../tests/kernel/sketching';
import type { DrawingModeId } from '../contracts';

describe('arcs', () => {
  const lengthOf = (sketch: ReturnType<typeof startSketch>) => {
    const positions = sketch.geometry().getPositions();
    let sum = 0;
    for (let at = 0; at < positions.length; at += 6) {
      sum += Math.hypot(...[0, 1, 2].map((axis) => positions[at + axis] - positions[at + 3 + axis]));
    }
    return sum;
  };

  test.each([
    [
      'a quarter around its centre',
      '1point',
      [
        [0, 0],
        [10, 0],
        [0, 30],
      ],
      undefined,
      (Math.PI / 2) * 10,
    ],
    [
      'three quarters, typed',
      '1point',
      [
        [0, 0],
        [10, 0],
        [0, 30],
      ],
      270,
      Math.PI * 1.5 * 10,
    ],
    [
      'almost a whole turn for 400',
      '1point',
      [
        [0, 0],
        [10, 0],
        [0, 30],
      ],
      400,
      (359 / 180) * Math.PI * 10,
    ],
    [
      'a bulge over a chord',
      '2point',
      [
        [0, 0],
        [20, 0],
        [10, 5],
      ],
      undefined,
      2 * Math.asin(0.8) * 12.5,
    ],
    [
      'a typed bulge',
      '2point',
      [
        [0, 0],
        [20, 0],
        [10, 5],
      ],
      10,
      Math.PI * 10,
    ],
    [
      'through three points',
      '3point',
      [
        [10, 0],
        [0, 10],
        [-10, 0],
      ],
      undefined,
      Math.PI * 10,
    ],
    [
      'a typed part of that circle',
      '3point',
      [
        [10, 0],
        [0, 10],
        [-10, 0],
      ],
      90,
      (Math.PI / 2) * 10,
    ],
  ] as const)('%s', (_, type, [first, second, third], typed, expected) => {
    const sketch = startSketch('arcDrawing', { type, edges: 90 });
    sketch.click(first, second);
    if (typed === undefined) sketch.click(third);
    else {
      sketch.move(third[0], third[1]);
      sketch.type('label2', typed);
      sketch.enter();
    }
    expect(sketch.geometry().getArcAmount()).toBe(1);
    expect(lengthOf(sketch)).toBeCloseTo(expected, 0);
    expect(sketch.told.filter((told) => told === 'completed')).toHaveLength(1);
  });
});

test.each<[DrawingModeId, third: [number, number]]>([
  ['arcDrawing', [45, 15]],
  ['rectangleDrawing', [45, 15.02]],
  ['ellipseDrawing', [45, 15.02]],
  ['donutDrawing', [45, 15.02]],
])('%s: clicks in line draw nothing, and are no step of the history', (mode, third) => {
  const { click, points, told } = startSketch(mode, { type: '3point' });
  click([0, 0], [30, 10], third);
  expect([points(), told]).toEqual([[], ['started']]);
  click([0, 0], [10, 0], [10, 10]);
  expect(told).toEqual(['started', 'started', 'completed']);
});

test.each<DrawingModeId>(['arcDrawing', 'rectangleDrawing', 'ellipseDrawing', 'donutDrawing'])(
  '%s: a shape that is given up holds no undo back',
  (mode) => {
    const { click, drawing, holdsUndo } = startSketch(mode);
    click([0, 0], [50, 0]);
    expect(holdsUndo()).toBe(true);
    click([50, 0]);
    expect(holdsUndo()).toBe(false);
    click([0, 0]);
    drawing.activateMode('lineDrawing');
    expect(holdsUndo()).toBe(false);
  },
);

test('a double click makes no line, wherever the sketch has its middle', () => {
  const { click, drawing, points } = startSketch();
  const profile = drawing.getActiveProfile();
  profile.position.set(100 / 3, 0, -70 / 3);
  profile.updateMatrixWorld();
  click([20, 40.57], [20, 40.57]);
  expect(points()).toEqual([]);
});

test('a spline goes on through its clicks as one, also when its sketch is selected meanwhile', () => {
  const { click, drawing, geometry } = startSketch('splineDrawing', { points: 1, smoothness: 5 });
  click([0, 0], [50, 50]);
  drawing.target._isProfileAdded = true;
  drawing.setProfile(drawing.getActiveProfile());
  click([100, 0], [150, 50]);
  expect(
    geometry()
      .getSplines()
      .map(({ vertexIds }) => vertexIds),
  ).toEqual([[0, 1, 2, 3]]);
  drawing.setParameters({ points: 1, smoothness: 8 });
  drawing.pressEscape();
  drawing.setParameters({ points: 1, smoothness: 3 });
  expect(geometry().getSplines()[0].smoothness).toBe(8);
});

/** The lowest x and z, then the highest. */
const frameOf = (points: number[][]) =>
  [Math.min, Math.max].flatMap((pick) => [0, 2].map((axis) => pick(...points.map((point) => point[axis]))));

describe('shapes', () => {
  test.each<[DrawingModeId, string, clicks: number[], pointsPerLoop: number, ...frames: number[][]]>([
    ['circleDrawing', 'around its centre', [0, 0, 30, 40], 60, [-50, -50, 50, 50]],
    ['circleDrawing', 'too small', [0, 0, 0.3, 0], 60],
    ['rectangleDrawing', '40 by 20', [0, 0, 40, 0, 10, 20], 4, [0, 0, 40, 20]],
    ['ellipseDrawing', '40 by 40', [0, 0, 40, 0, 10, 20], 60, [0, -20, 40, 20]],
    ['ellipseDrawing', 'upright', [0, 0, 0, 40, 10, 20], 60, [-10, 0, 10, 40]],
    ['donutDrawing', '40 by 20', [0, 0, 40, 0, 10, 10], 60, [0, -10, 40, 10], [10, -5, 30, 5]],
  ])('%s, %s', (mode, _, clicks, amount, ...frames) => {
    const { click, points, edges } = startSketch(mode, { edges: mode === 'rectangleDrawing' ? 1 : 60 });
    for (let at = 0; at < clicks.length; at += 2) click([clicks[at], clicks[at + 1]]);
    expect([points().length, edges().length]).toEqual([frames.length * amount, frames.length * amount]);
    expect(frames.map((_, loop) => frameOf(points().slice(loop * amount, (loop + 1) * amount)))).toEqual(frames);
    expect(points().every(([, y]) => y === 0)).toBe(true);
  });

  test('why a typed radius gives no circle is told, and another one can follow', () => {
    const { click, type, enter, points, told } = startSketch('circleDrawing', { edges: 60 });
    click([0, 0], [0, 0]);
    expect(told).toEqual(['started']);
    type('label2', 0.35);
    enter();
    expect([points(), told]).toEqual([[], ['started', 'circle > 0.4']]);
    type('label2', 0.41);
    enter();
    expect(frameOf(points())[3]).toBeCloseTo(0.41);
  });

  test.each<DrawingModeId>(['rectangleDrawing', 'ellipseDrawing', 'donutDrawing'])(
    '%s: a click keeps the typed width as Enter does',
    (mode) => {
      const draw = (width: number, end: 'click' | 'enter') => {
        const { click, move, type, enter, points } = startSketch(mode, { edges: mode === 'rectangleDrawing' ? 1 : 60 });
        click([0, 0], [40, 0]);
        move(10, 30);
        type('label1', width);
        if (end === 'click') click([10, 30]);
        else enter();
        return points();
      };
      for (const width of [24.6, 0.04]) {
        const points = draw(width, 'click');
        expect(points).toEqual(draw(width, 'enter'));
        const [, lowest, , highest] = frameOf(points);
        expect(highest - lowest).toBeCloseTo(width);
      }
    },
  );

  test('a dragged circle, and a line across it', () => {
    const { drawing, points, edges, click } = startSketch('circleDrawing', { edges: 60 });
    drawing.press({ clientX: 0, clientY: 0 });
    drawing.drag({ clientX: 10, clientY: 0 });
    drawing.release();
    expect(points().length).toBe(60);
    drawing.setParameters({});
    drawing.activateMode('lineDrawing');
    click([-30, 0.5], [30, 0.5]);
    expect(edges().length).toBe(60 + 2 + 3);
  });

  test('a circle does not depend on where the pointer met the plane, when steps decide its place', () => {
    const drawCircle = (...places: [number, number][]) => {
      const { click, drawing, points } = startSketch('circleDrawing', { edges: 60 });
      drawing.snapSettings = { ...drawing.snapSettings, autoPrecision: true, decimalPrecision: 10 };
      click(...places);
      return points();
    };
    expect(drawCircle([12.0037, 8.0041], [51.0012, 11.0023])).toEqual(drawCircle([10, 10], [50, 10]));
  });

  test.each([
    [0, 0],
    [50, 13],
    [-21, 17],
    [12, -49],
  ])('a typed rectangle lies to the right of its first side while the mouse rests at %i, %i', (x, z) => {
    const { click, move, type, enter, points } = startSketch('rectangleDrawing');
    click([0, 0]);
    move(x, z);
    type('label1', 40);
    enter();
    type('label1', 20);
    enter();
    const [a, b, c] = points();
    expect([distance(a, b), distance(b, c)]).toEqual([expect.closeTo(40, 2), expect.closeTo(20, 2)]);
    expect(points().every(([, y]) => y === 0)).toBe(true);
    expect((b[0] - a[0]) * (c[2] - b[2]) - (b[2] - a[2]) * (c[0] - b[0])).toBeGreaterThan(0);
  });
});
