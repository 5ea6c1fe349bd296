import { Box3, BoxGeometry, type BufferGeometry, Mesh, PlaneGeometry, SphereGeometry, type Vector3 } from 'three';
import { expect, test } from 'vitest';
import { arrange, isBeyondPlate, plateOf } from './arrangement';
import { maxOf, minOf, Positions, Prop } from './positions';
import { SlicerObject } from './slicerObject';

function place(geometry: BufferGeometry) {
  const object = new SlicerObject({ updated() {} }, { id: 'a', files: {}, error: null }, 0, [new Mesh(geometry)]);
  const model = new Positions(object, { machine_width: 200, machine_depth: 200, machine_height: 100 });
  const box = () => {
    const { min, max } = new Box3().setFromObject(object.object, true);
    return [...min, ...max].map((value) => Math.round(value) + 0);
  };
  return { model, box };
}

test('a size scales all sides within its limits, and a turn shrinks what no longer fits', () => {
  const { model, box } = place(new BoxGeometry(20, 10, 5).translate(7, 8, 9));
  expect([minOf(Prop.Size_X), maxOf(Prop.Size_X)].map((limit) => model.getValue(limit))).toEqual([1, 200]);
  model.onValueInput(Prop.Size_X, 160);
  expect(box()).toEqual([-80, -40, 0, 80, 40, 40]);
  model.setCenterObject(false);
  model.onValueInput(Prop.Position_Y, model.getValue(Prop.Position_Y_Max));
  expect(box()).toEqual([-80, 20, 0, 80, 100, 40]);
  model.setCenterObject(true);
  model.onValueInput(Prop.Rotation_Y, 90);
  expect([model.getValue(Prop.Scale_Factor), box()[2], box()[5]]).toEqual([expect.closeTo(500), 0, 100]);
});

test('what is not centred turns and scales on the spot, also after it was moved by hand', () => {
  const { model, box } = place(new BoxGeometry(20, 10, 6).translate(70, 8, 0));
  model.object.keep_centered = false;
  model.object.object.position.setX(-100);
  model.onValueInput(Prop.Scale_Factor, 200);
  model.onValueInput(Prop.Rotation_Z, 90);
  expect(box()).toEqual([-40, -20, 0, -20, 20, 12]);
  model.restoreDefaults();
  const { placement } = model.object;
  model.onValueInput(Prop.Scale_Factor, 300);
  model.restore(placement);
  expect(box()).toEqual([-40, -5, 0, -20, 5, 6]);
  model.onValueInput(Prop.Position_Y, 12);
  model.onValueInput(Prop.Rotation_Z, 90);
  expect(box()).toEqual([-35, 10, 0, -25, 30, 6]);
  model.restoreDefaults();
  expect(box()).toEqual([60, 3, 0, 80, 13, 6]);
});

test('a flat side has no size to set, and a large model is measured only when its turn is committed', () => {
  const flat = place(new PlaneGeometry(10, 10)).model;
  flat.onValueInput(Prop.Rotation_X, 90);
  expect([Prop.Size_X, Prop.Size_Y, Prop.Size_Z].map((field) => flat.isFixed(field))).toEqual([false, true, false]);

  const { model } = place(new SphereGeometry(10, 400, 300).scale(2, 1, 1));
  model.onValueInput(Prop.Rotation_Y, 90);
  expect(model.getValue(Prop.Size_Z)).toBeCloseTo(20);
  model.onValueChange(Prop.Rotation_Y);
  expect(model.getValue(Prop.Size_Z)).toBeCloseTo(40);
});

const RECTANGLE = { machine_width: 250, machine_depth: 210, machine_height: 200 };
const ROUND = { ...RECTANGLE, machine_depth: 250, machine_shape: 'elliptic' };
const FRONT_STRIP = { ...RECTANGLE, machine_disallowed_areas: '[[[-125,105],[-125,80],[125,80],[125,105]]]' };
const SKIRT = { adhesion_type: 'skirt', skirt_gap: 3, skirt_line_count: 1, skirt_brim_line_width: 0.5 };

test.each([
  ['two cubes along the long side of the plate', [[100, 100]], [[100, 100]], RECTANGLE, true],
  [
    'a batch in rows',
    [],
    [
      [80, 60],
      [60, 60],
      [10, 60],
      [40, 60],
    ],
    RECTANGLE,
    true,
  ],
  [
    'what arrives beside a part that was moved',
    [[50, 30, 70]],
    [
      [80, 30],
      [30, 30],
    ],
    RECTANGLE,
    true,
  ],
  [
    'pieces on a round plate',
    [],
    [
      [60, 60],
      [60, 60],
      [60, 60],
    ],
    ROUND,
    true,
  ],
  ['no room', [[200, 200]], [[60, 60]], RECTANGLE, false],
  [
    'rows behind a strip that the printer keeps free',
    [],
    [
      [150, 80],
      [150, 80],
    ],
    FRONT_STRIP,
    true,
  ],
  ['a new version behind that strip, without room', [[150, 130]], [[150, 130]], FRONT_STRIP, false],
  [
    'two beside a long one, which fit in no rows',
    [],
    [
      [60, 190],
      [170, 90],
      [170, 90],
    ],
    RECTANGLE,
    true,
  ],
  [
    'new ones without room, which fit once the plate is empty',
    [[160, 140]],
    [
      [115, 95],
      [115, 95],
      [115, 95],
    ],
    RECTANGLE,
    false,
  ],
])('objects lie apart and within the plate: %s', (_, present, arrived, printer, hasRoom) => {
  const create = ([width, depth, x]: number[]) => {
    const { object } = place(new BoxGeometry(width, depth, 5).translate(7, 30, 0)).model;
    if (x !== undefined)
      Object.assign(object, { keep_centered: false, is_arranged: false }).object.position.set(x, 0, 0);
    return object;
  };
  const [there, coming] = [present.map(create), arrived.map(create)];
  const plate = plateOf({ ...printer, ...SKIRT });
  expect(arrange(coming, there, plate)).toBe(hasRoom);
  const boxes = [...there, ...coming].map(({ object }) => new Box3().setFromObject(object, true));
  const touching = boxes.filter((box, at) =>
    boxes.slice(at + 1).some((other) => box.clone().expandByScalar(4.9).intersectsBox(other)),
  );
  expect(touching.length === 0).toBe(hasRoom);
  const corners = boxes.flatMap(({ min, max }) => [min, max, min.clone().setX(max.x), max.clone().setX(min.x)]);
  const front = printer === FRONT_STRIP ? -76.5 : -101.5;
  const isWithin = ({ x, y }: Vector3) =>
    'machine_shape' in printer ? Math.hypot(x, y) <= 121.5 : Math.abs(x) <= 121.5 && y >= front && y <= 101.5;
  expect(corners.every(isWithin)).toBe(true);
});

test.each([
  ['over the edge', 91, false, RECTANGLE, true],
  ['at the edge', 90, true, RECTANGLE, false],
  ['at the edge, without room for the skirt', 90, true, { ...RECTANGLE, ...SKIRT }, true],
  ['there, as the user chose', 90, false, { ...RECTANGLE, ...SKIRT }, false],
  ['in a corner that a round plate lacks', 85, true, ROUND, true],
  ['near a round rim, as the user chose', 85, false, ROUND, false],
  ['on a strip that the printer keeps free', 0, true, FRONT_STRIP, true],
  ['on that strip, as the user chose', 0, false, FRONT_STRIP, false],
])('a place is lost or not: %s', (_, x, is_arranged, printer, expected) => {
  const { object } = place(new BoxGeometry(70, 170, 5)).model;
  Object.assign(object, { keep_centered: false, is_arranged }).object.position.set(x, 0, 0);
  expect(isBeyondPlate(object, plateOf(printer))).toBe(expected);
});
