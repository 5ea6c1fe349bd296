import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { DrawingPlane } from '../../../kernel/drawing/drawingPlane';
import { CuttingPlanesMacro } from './planeRecords';

function makePlane(units: 'mm' | 'in'): DrawingPlane {
  const plane = new DrawingPlane('custom', 'a', 'Slant', false, true, 700, 50, units);
  plane.setFromPoints(new Vector3(0, 0, 0), new Vector3(10, 0, 0), new Vector3(0, 0, 10));
  return plane;
}

test('a preset keeps its planes in millimetres, and comes back as it was stored', () => {
  const plane = makePlane('in');
  plane.setOffset(50.8);
  const stored = new CuttingPlanesMacro().setFromPlanes([plane]).serialize();
  const [record] = new CuttingPlanesMacro().deserialize(JSON.parse(JSON.stringify(stored))).planesData;
  expect(record).toMatchObject({ type: 'custom', planeName: 'Slant', offset: expect.closeTo(50.8, 9), positionX: 10 });
});

test.each([
  ['an unknown type', { type: 'round' }, 'no planes of the type "round"'],
  ['a damaged number', { rotateX: 'far' }, '"rotateX" is no number'],
])('a preset with %s is refused', (_, damage, message) => {
  const { name, planes } = new CuttingPlanesMacro().setFromPlanes([makePlane('mm')]).serialize();
  const damaged = { name, planes: [{ ...planes[0], ...damage }] };
  expect(() => new CuttingPlanesMacro().deserialize(damaged)).toThrow(message);
});
