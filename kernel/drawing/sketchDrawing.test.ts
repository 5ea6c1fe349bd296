import { Vector3 } from 'three';
import { describe, expect, test } from 'vitest';
import { makeBox } from '../../tests/kernel/meshes';
import { startSketch } from '../../tests/kernel/sketching';
import { toPathPoint } from '../profile/outlines/paths';
import type { DrawingModeId } from './contracts';
import type { LabelFieldName } from './drawingLabels';
import type { DrawingPlane } from './drawingPlane';
import { findTopologySnap } from './topologySnap';

const distance = ([ax, ay, az]: number[], [bx, by, bz]: number[]) => Math.hypot(ax - bx, ay - by, az - bz);

describe('lines', () => {
  test('a divided stretch, a crossing and a closing click', () => {
    const { click, points, edges } = startSketch('lineDrawing', { edges: 4 });
    click([0, 0], [40, 0]);
    expect(points()).toEqual([0, 10, 20, 30, 40].map((x) => [x, 0, 0]));
    click([40, 40], [0, 0]);
    expect([points().length, edges().length]).toEqual([12, 12]);
  });

  test('typed lengths and angles', () => {
    const { click, move, type, enter, points, drawing } = startSketch();
    click([0, 0]);
    move(30, 40);
    type('label1', 25);
    enter();
    expect(points()[1]).toEqual([15, 0, 20]);
    type('label1', 30);
    type('label2', 90);
    enter();
    expect(distance(points()[1], points()[2])).toBeCloseTo(30);
    expect(distance(points()[0], points()[2]) ** 2).toBeCloseTo(25 ** 2 + 30 ** 2);
    expect(drawing.mode?._lastPoint).not.toBeNull();
  });

  test('a typed place', () => {
    const { move, type, enter, points, click } = startSketch();
    move(5, 5);
    type('x', 10);
    type('y', 30);
    type('z', 20);
    enter();
    click([100, 0]);
    expect(points()[0]).toEqual([10, 30, 20]);
  });

  test.each<[DrawingModeId, typed: number[], further?: number[]]>([
    ['lineDrawing', [80.3, 80.3, 82, 80.3, 82, 82, 84, 82]],
    ['splineDrawing', [80.3, 80.3, 80.6, 80.3, 80.6, 80.6]],
    ['rectangleDrawing', [80.3, 80.3, 110, 80.3, 110, 100], [80.3, 100]],
    ['arcDrawing', [80.3, 80, 85.3, 85, 90.3, 80]],
  ])('%s: typed points, and their images, stay where they are beside a corner', (mode, typed, further = []) => {
    const { click, drawing, enter, points, type } = startSketch();
    drawing.setSymmetry({ symmetry: true, symmetryAxis: 'x' });
    click([80, 80], [80, 40]);
    drawing.pressEscape();
    drawing.setParameters({ type: '3point', edges: mode === 'arcDrawing' ? 20 : 1 });
    drawing.activateMode(mode);
    for (let at = 0; at < typed.length; at += 2) {
      type('x', typed[at]);
      type('z', typed[at + 1]);
      enter();
    }
    const expected = [80, 80, 80, 40, ...typed, ...further].flatMap((x, at, all) =>
      at % 2 === 0 ? [`${x}, ${all[at + 1]}`, `${-x}, ${all[at + 1]}`] : [],
    );
    expect(
      points()
        .map(([x, , z]) => `${x}, ${z}`)
        .sort(),
    ).toEqual(expected.sort());
  });

  test('a first point that is typed twice is one', () => {
    const { edges, enter, points, type } = startSketch();
    for (const x of [10, 10, 20]) {
      type('x', x);
      enter();
    }
    expect([points(), edges()]).toEqual([
      [
        [10, 0, 0],
        [20, 0, 0],
      ],
      [[0, 1]],
    ]);
  });

  test('a corner that is typed as it is shown is met, and ends the line', () => {
    const { click, drawing, edges, enter, points, type } = startSketch();
    click([10.004, 20.004], [60, 20.004], [60, 50]);
    type('x', 10);
    type('z', 20);
    enter();
    expect([edges(), drawing.mode?._lastPoint]).toEqual([
      [
        [0, 1],
        [1, 2],
        [2, 0],
      ],
      null,
    ]);
    expect(points()).toHaveLength(3);
  });

  test.each<[string, DrawingModeId, start: number[], values: [LabelFieldName, number][], z: number[]]>([
    [
      'a line',
      'lineDrawing',
      [0, 20, 0],
      [
        ['label1', 50],
        ['label2', 30],
      ],
      [0, 0],
    ],
    ['a circle', 'circleDrawing', [0, 100, 0], [['label2', 50]], [0, 0]],
    [
      'a line that begins beside it',
      'lineDrawing',
      [0, 20, 70],
      [
        ['label1', 50],
        ['label2', 30],
      ],
      [70, 95],
    ],
  ])('with the upright plane alone on, %s from a typed place lies in it', (_, mode, start, values, z) => {
    const { drawing, floor, type, enter, points } = startSketch(mode);
    floor.setType('xy');
    drawing.updateDrawingPlanes();
    for (const [axis, name] of (['x', 'y', 'z'] as const).entries()) type(name, start[axis]);
    enter();
    for (const [label, value] of values) type(label, value);
    enter();
    const depths = points().map((point) => point[2]);
    expect([Math.min(...depths), Math.max(...depths)]).toEqual(z);
  });

  test.each([
    ['angle steps', { autoAnglePrecision: true, anglePrecision: 15 }, [80, 60], [86.603, 0, 50]],
    ['length steps', { autoPrecision: true, decimalPrecision: 10 }, [33, 0], [30, 0, 0]],
  ])('%s', (_, settings, place, expected) => {
    const { click, drawing, points } = startSketch();
    drawing.snapSettings = { ...drawing.snapSettings, ...settings };
    click([0, 0], [place[0], place[1]]);
    expect(points()[1]).toEqual(expected);
  });

  test.each([
    ['between two steps', 4.1, 0, [30, 4.1, 20]],
    ['that leans', 0, 60, [30, -31.16, 17.99]],
  ])('steps of length keep to a plane %s', (_, offset, rotation, first) => {
    const { click, drawing, floor, points } = startSketch();
    floor.setOffsetAndRotation(offset, rotation, 0);
    drawing.updateDrawingPlanes();
    drawing.snapSettings = { ...drawing.snapSettings, autoPrecision: true, decimalPrecision: 10 };
    click([33, 18], [52, 20]);
    expect(points()[0]).toEqual(first);
    for (const point of points()) expect(floor.distanceToVector(new Vector3(...point))).toBeCloseTo(0);
  });

  test('with "Grid Vertices" on, the corners that are seen draw the pointer, also in a tilted plane', () => {
    const { click, drawing, floor, points } = startSketch();
    floor.setOffsetAndRotation(0, 60, 0);
    drawing.updateDrawingPlanes();
    drawing.snapSettings = { ...drawing.snapSettings, snapToGridVertices: true };
    click([1, 0.5], [51, 24.3], [100, 35]);
    expect(points()).toEqual([
      [0, 0, 0],
      [50, expect.closeTo(-43.301), 25],
      [100, expect.closeTo(-60.62), expect.closeTo(35)],
    ]);
  });

  test('with "Grid Vertices" on, its corners go before the middles of sketches', () => {
    const { click, drawing, points } = startSketch();
    drawing.setHelpingPoints([new Vector3(48, 0, 0)]);
    click([48.5, 0]);
    drawing.snapSettings = { ...drawing.snapSettings, snapToGridVertices: true };
    click([48.5, 0]);
    expect(points()).toEqual([
      [48, 0, 0],
      [50, 0, 0],
    ]);
  });

  test('Shift keeps to the axes', () => {
    const { click, drawing, points } = startSketch();
    click([0, 0]);
    drawing.isShiftPressed = true;
    click([50, 7]);
    expect(points()[1]).toEqual([50, 0, 0]);
  });

  test('symmetry draws each line twice, and joins them at the mirror', () => {
    const { click, drawing, points, edges } = startSketch();
    drawing.setSymmetry({ symmetry: true, symmetryAxis: 'x' });
    click([0.6, 0], [40, 0], [40, 40]);
    expect(points().map(([x]) => x)).toEqual([0, 40, -40, 40, -40]);
    expect(edges().length).toBe(4);
  });

  test.each<DrawingModeId>(['lineDrawing', 'splineDrawing'])(
    '%s: a change of symmetry ends it, and an undo goes on from it only with the symmetry that it had',
    (mode) => {
      const { click, drawing, geometry, points } = startSketch(mode);
      const setSymmetry = (symmetry: boolean) => drawing.setSymmetry({ symmetry, symmetryAxis: 'x' });
      const isOpenAfterUndo = () => {
        drawing.updatePrevDataFromGeometry();
        return drawing.mode?._lastPoint !== null;
      };
      click([20, 0], [40, 0]);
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
    const places = (ids: readonly number[], side: number) => ids.map((id) => points()[id][0] * side + 0);
    expect(own.vertexIds).toHaveLength(26);
    expect(places(mirrored.vertexIds, -1)).toEqual(places(own.vertexIds, 1));
  });

  test('with symmetry, each span of a spline cuts lines as its image does, also after an undo', () => {
    const { click, drawing, edges, geometry, points } = startSketch();
    drawing.setSymmetry({ symmetry: true, symmetryAxis: 'x' });
    for (const x of [40, 80, 120]) {
      click([x, -50], [x, 50]);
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
    expect(edges()).toHaveLength(12);
  });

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
    expect(new Set(ends).size).toBe(5);
  });

  test('an arc that lies in the mirror is drawn once', () => {
    const { click, drawing, floor, geometry } = startSketch('arcDrawing', { type: '3point', edges: 20 });
    drawing.setSymmetry({ symmetry: true, symmetryAxis: 'y' });
    floor.setOffsetAndRotation(350, 0, 0);
    click([30, 0], [0, -30], [-20, 0]);
    expect(geometry().getArcAmount()).toBe(1);
  });

  test('beside the mirror, a step of length stays whole', () => {
    const { click, drawing, points } = startSketch();
    drawing.setSymmetry({ symmetry: true, symmetryAxis: 'x' });
    drawing.snapSettings = { ...drawing.snapSettings, autoPrecision: true, decimalPrecision: 10 };
    click([20, 0], [0.5, 23]);
    const [from, to] = [points().find(([x]) => x === 20) ?? [], points().find(([x]) => Math.abs(x) < 2) ?? []];
    expect(distance(from, to)).toBeCloseTo(30, 2);
  });
});

describe('on a cube, a stroke lies in the plane where it began', () => {
  const shapes = ['lineDrawing', 'circleDrawing', 'rectangleDrawing', 'arcDrawing'] as const;
  const startOnCube = async (mode: DrawingModeId) => {
    const sketch = startSketch(mode, { edges: mode === 'circleDrawing' ? 60 : 1, type: '1point' });
    const cube = await makeBox(100);
    cube.updateMatrixWorld(true);
    sketch.show(cube);
    sketch.move(20, 20);
    return sketch;
  };

  test.each(shapes)('%s', async (mode) => {
    const clicked = await startOnCube(mode);
    clicked.click([20, 20], [70, 20], [70, 60]);
    const entered = await startOnCube(mode);
    entered.enter();
    entered.click([70, 20], [70, 60]);
    const typed = await startOnCube(mode);
    typed.type('y', 120);
    typed.click([20, 20], [300, 20], [300, 60]);
    for (const [sketch, height] of [
      [clicked, 100],
      [entered, 100],
      [typed, 120],
    ] as const) {
      expect(sketch.points().length).toBeGreaterThan(2);
      expect(new Set(sketch.points().map(([, y]) => y))).toEqual(new Set([height]));
    }
  });

  test('also when its last click is far beside the cube', async () => {
    const { click, points } = await startOnCube('rectangleDrawing');
    click([10, 10], [90, 10], [300, 300]);
    expect(points().map(([, y]) => y)).toEqual([100, 100, 100, 100]);
  });
});

test('a typed height ends with its stroke, also when a second click lets go of that', () => {
  const { click, move, type, enter, points } = startSketch('rectangleDrawing');
  move(0, 0);
  type('y', 120);
  enter();
  click([0, 0], [0, 0], [50, 0], [50, 50]);
  expect(points().map(([, height]) => height)).toEqual([0, 0, 0, 0]);
});

test('Enter begins at the marker, also where that has caught a ridge', async () => {
  const { enter, click, move, points, show } = startSketch('circleDrawing', { edges: 8 });
  const wedge = await makeBox(100);
  wedge.rotation.z = Math.PI / 4;
  wedge.updateMatrixWorld(true);
  show(wedge);
  move(1.5, 50);
  enter();
  click([300, 50]);
  expect(new Set(points().map(([, y]) => y))).toEqual(new Set([141.421]));
});

test('rectangles that share a side have it once, also beside an arc', () => {
  const { click, drawing, edges } = startSketch('arcDrawing');
  click([-100, 0], [-80, 0], [-100, 20]);
  drawing.activateMode('rectangleDrawing');
  click([0, 0], [50, 0], [50, 40]);
  click([0, 40], [50, 40], [50, 80]);
  click([0, 0], [0, 40], [-30, 40]);
  expect(edges()).toHaveLength(10);
});

const outlineThrough = (floor: DrawingPlane, places: number[][]) =>
  places.map(([x, z]) => {
    const place = floor.projectPoint(new Vector3(x, 0, z));
    return toPathPoint(place.x, place.y);
  });

test.each<[string, DrawingModeId, clicks: number[], amount: number]>([
  ['beside an arc', 'arcDrawing', [0, 0, 20, 0, 0, 20], 4],
  ['on a line that goes on', 'lineDrawing', [-40, 45, 0, 45], 6],
  ['across a line', 'lineDrawing', [-15, 60, -15, 30], 9],
])('the sides of a thin stroke stay apart: %s', (_, mode, clicks, amount) => {
  const { click, drawing, edges, floor } = startSketch(mode);
  for (let at = 0; at < clicks.length; at += 2) click([clicks[at], clicks[at + 1]]);
  const stroke = [
    [-30, 45],
    [-20, 45],
    [-10, 45],
    [-20, 45.04],
  ];
  drawing.target.addShapes([outlineThrough(floor, stroke)], { plane: floor });
  expect(edges()).toHaveLength(amount);
});

test('an outline stays closed where a curve passes close by its corner', () => {
  const { click, drawing, edges, floor } = startSketch('splineDrawing');
  click([-40, 0], [40, 0]);
  const corners = [
    [0, 0.01],
    [20, -20],
    [-20, -20],
  ];
  drawing.target.addShapes([outlineThrough(floor, corners)], { plane: floor });
  const ends = edges().flat();
  expect(ends.filter((id) => ends.filter((other) => other === id).length !== 2)).toEqual([]);
});

test('angles can be typed after Enter on a tilted plane, and stay in it', () => {
  const { drawing, enter, floor, move, points, type } = startSketch();
  floor.setOffsetAndRotation(100, 30, 0);
  drawing.updateDrawingPlanes();
  move(10, 10);
  enter();
  move(60, 30);
  type('label2', 45);
  enter();
  expect(points().map((point) => floor.distanceToVector(new Vector3(...point)) < 0.002)).toEqual([true, true]);
});

test('near a corner the click lands on it, unless steps of length decide', async () => {
  const { click, drawing, points, show } = startSketch();
  const cube = await makeBox(100);
  cube.updateMatrixWorld(true);
  show(cube);
  click([98, 97], [50, 50]);
  expect(points()).toEqual([
    [100, 100, 100],
    [50, 100, 50],
  ]);
  drawing.pressEscape();
  drawing.snapSettings = { ...drawing.snapSettings, autoPrecision: true, decimalPrecision: 30 };
  click([1, 97], [50, 99]);
  expect(points()[2]).toEqual([0, 90, 90]);
  drawing.pressEscape();
  drawing.snapSettings = { ...drawing.snapSettings, overrideStepSize: true };
  click([1, 97], [50, 40]);
  expect(points()[4]).toEqual([0, 100, 100]);
});

test.each<[string, size: number, place: number[], scale: number, string, number[]]>([
  ['an edge', 100, [30, 100, 6], 1, 'edge', [30, 100, 0]],
  ['nothing when closer', 100, [30, 100, 6], 0.5, 'none', [0, 0, 0]],
  ['a corner', 100, [4, 100, 5], 1, 'vertex', [0, 100, 0]],
  ['only the edge when closer', 100, [4, 100, 3], 0.5, 'edge', [4, 100, 0]],
  ['the middle of an edge', 100, [52, 100, 5], 1, 'vertex', [50, 100, 0]],
  ['a corner of a small cube', 5, [-1.7, 6.7, -1.7], 1, 'vertex', [0, 5, 0]],
  ['nothing of it when closer', 5, [-1.7, 6.7, -1.7], 0.9, 'none', [0, 0, 0]],
  ['a short edge beside its corner', 10, [1.5, 10, 0.25], 0.5, 'edge', [1.5, 10, 0]],
])('the reach of the pointer shrinks with the camera: %s', async (_, size, place, scale, kind, point) => {
  const cube = await makeBox(size);
  cube.updateMatrixWorld(true);
  const found = findTopologySnap(cube, new Vector3(...place), scale);
  expect([found.kind, found.point.toArray()]).toEqual([kind, point]);
});

test('with Shift held, nothing near counts', async () => {
  const { click, drawing, points, show } = startSketch('circleDrawing', { edges: 4 });
  const cube = await makeBox(100);
  cube.updateMatrixWorld(true);
  show(cube);
  drawing.isShiftPressed = true;
  click([98, 97], [68, 97]);
  expect(points()).toContainEqual([68, 100, 97]);
});

test('with Shift held, a stroke still begins at the middle of another sketch', () => {
  const { click, drawing, points } = startSketch();
  drawing.setHelpingPoints([new Vector3(50, 0, 50)]);
  drawing.isShiftPressed = true;
  click([51, 49], [90, 52]);
  expect(points()).toEqual([
    [50, 0, 50],
    [90, 0, 50],
  ]);
});

test('a dragged line follows the hand past corners and edges, a dragged circle reaches them', async () => {
  const dragPastCorner = async (mode: DrawingModeId) => {
    const { drawing, points, show } = startSketch(mode, { edges: 4 });
    const cube = await makeBox(100);
    cube.updateMatrixWorld(true);
    show(cube);
    drawing.press({ clientX: 50, clientY: 70 });
    drawing.drag({ clientX: 98, clientY: 97 });
    drawing.release();
    return points();
  };
  expect(await dragPastCorner('lineDrawing')).toContainEqual([98, 100, 97]);
  expect(await dragPastCorner('circleDrawing')).toContainEqual([50 + 58.31, 100, 70]);
});

test('a shaking hand adds nothing to a click, and a drag may come back to where it began', () => {
  const drawShaking = (mode: DrawingModeId, ...places: number[]) => {
    const { click, drawing, points } = startSketch(mode, mode === 'circleDrawing' ? { edges: 4 } : {});
    drawing.press({ clientX: 0, clientY: 0 });
    for (const clientX of places) drawing.drag({ clientX, clientY: 0 });
    drawing.release();
    if (points().length === 0) click([40, 0]);
    return [points().length, Math.max(...points().map(([x]) => x))];
  };
  expect(drawShaking('lineDrawing', 1, 3)).toEqual([2, 40]);
  expect(drawShaking('circleDrawing', 1, 3)).toEqual([4, 40]);
  expect(drawShaking('circleDrawing', 30, 2)).toEqual([4, 2]);
});

test('on an object, a line follows its surface, and a shaking hand adds nothing to a click', async () => {
  const { click, drawing, points, edges, show } = startSketch();
  const wedge = await makeBox(100);
  wedge.rotation.z = Math.PI / 4;
  wedge.updateMatrixWorld(true);
  show(wedge);
  drawing.setDrawOnObject(true);
  drawing.press({ clientX: -40, clientY: 50 });
  for (const clientX of [-38, -36]) drawing.drag({ clientX, clientY: 50 });
  drawing.release();
  click([40, 50]);
  const ridge = Math.max(...points().map(([, y]) => y));
  expect([points().length, edges().length, Math.round(ridge)]).toEqual([3, 2, 141]);
});

test.each([
  [
    'a thin tip over an edge of it',
    [
      [-30, 45],
      [0.08, 50],
      [-30, 55],
    ],
    3,
  ],
  [
    'a thin tip at its end',
    [
      [-30, 50],
      [-10, 45],
      [-30, 50.14],
      [-30, 50.08],
      [-40, 50.05],
    ],
    5,
  ],
  [
    'a fine curve',
    [
      [-15.08, 51.22],
      [-15.1, 51.27],
      [-15.11, 51.32],
      [-15.11, 59.75],
      [-5, 55],
    ],
    4,
  ],
  [
    'a thin waist',
    [
      [-30, 40],
      [-20, 45],
      [-10, 40],
      [-10, 50],
      [-20, 45.04],
      [-30, 50],
    ],
    6,
  ],
  [
    'a thin place whose sides would cross without a corner',
    [
      [-30, 45],
      [-20, 45],
      [-19.95, 44.95],
      [-10, 44.95],
      [-10, 45.2],
      [-15, 44.96],
      [-20, 45.2],
    ],
    7,
  ],
])('laid on an object, an outline with %s stays a closed loop', async (_, corners, amount) => {
  const { drawing, edges, floor, points } = startSketch();
  const wedge = await makeBox(100);
  wedge.rotation.z = Math.PI / 4;
  wedge.updateMatrixWorld(true);
  const surface = { mesh: wedge, normal: new Vector3(0, 1, 0) };
  drawing.target.addShapes([outlineThrough(floor, corners)], { plane: floor, surface });
  expect([points().length, edges().length]).toEqual([amount, amount]);
});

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

  test('a small circle keeps its mirrored twin whole', () => {
    const { click, drawing, points } = startSketch('circleDrawing', { edges: 60 });
    drawing.setSymmetry({ symmetry: true, symmetryAxis: 'x' });
    click([40, 0], [43, 0]);
    expect(points().length).toBe(120);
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

test('a write that throws is told once, and the next stroke works', () => {
  const { click, drawing, told, edges } = startSketch();
  click([0, 0]);
  const { addEdge } = drawing.target;
  drawing.target.addEdge = () => {
    throw new Error('no room');
  };
  click([50, 0]);
  drawing.target.addEdge = addEdge;
  expect(told.filter((entry) => entry.includes('no room'))).toHaveLength(1);
  drawing.createNewProfile();
  click([0, 0], [50, 0]);
  expect(edges().length).toBe(1);
});
