import { PerspectiveCamera, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { ReferenceImages } from '../../../kernel/scene/referenceImages';
import { isFacing, placePlanes, readRecord, scaleFromCorner } from './placement';

const at = (x: number, y: number, z: number) => new Vector3(x, y, z);
const images = new ReferenceImages();
placePlanes(images, 700);

test('pictures show on the walls that the camera looks at', () => {
  const camera = new PerspectiveCamera();
  const listSeen = (eye: Vector3) => {
    camera.position.copy(eye);
    camera.lookAt(0, 300, 0);
    camera.updateMatrixWorld();
    return (['front', 'back', 'left', 'right', 'top', 'bottom'] as const).filter((name) =>
      isFacing(images.planes[name], camera),
    );
  };
  expect(listSeen(at(700, 700, 700))).toEqual(['back', 'left', 'bottom']);
  expect(listSeen(at(-700, 0, -700))).toEqual(['front', 'right', 'top']);
});

test.each([
  ['a corner is pulled out', at(250, 0, -175), 400, at(50, 0, -25)],
  ['a corner that comes to its opposite stops short of it', at(-150, 0, 75), 1, at(-149.5, 0, 74.75)],
])('%s', (_, point, scale, centre) => {
  const start = { centre: at(0, 0, 0), corner: at(150, 0, -75), opposite: at(-150, 0, 75), scale: 300 };
  const scaled = scaleFromCorner(images.planes.bottom, start, point);
  expect(scaled.scale).toBeCloseTo(scale);
  expect(scaled.centre.distanceTo(centre)).toBeCloseTo(0);
});

test('a damaged record lies on the floor', () => {
  const record = readRecord({ id: 'a', plane: 'roof', scale: Number.NaN, x: 5 });
  expect(record).toMatchObject({ plane: 'bottom', scale: 300, x: 5, isVisible: true, isLocked: false });
});
