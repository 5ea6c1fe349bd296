import { Box3, BoxGeometry, type BufferGeometry, Mesh, PlaneGeometry, SphereGeometry } from 'three';
import { expect, test } from 'vitest';
import { layOut } from './arrangement';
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

test('pieces that are printed together lie apart, around the middle of the plate', () => {
  const pieces = [80, 60, 10, 40].map((side, at) => place(new BoxGeometry(side, 60, 5 + at).translate(at, 30, 0)));
  layOut(pieces.map(({ model }) => model.object));
  const boxes = pieces.map(({ model }) => {
    model.adjustPosition();
    return new Box3().setFromObject(model.object.object, true);
  });
  const touching = boxes.filter((box, at) =>
    boxes.slice(at + 1).some((other) => box.clone().expandByScalar(19).intersectsBox(other)),
  );
  expect(touching).toEqual([]);
  const { min, max } = boxes.reduce((all, box) => all.union(box), new Box3());
  expect([min.x, min.y, min.z, max.x, max.y].map(Math.round)).toEqual([-80, -70, 0, 80, 70]);
});
