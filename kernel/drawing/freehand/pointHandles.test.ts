/*
 * Aims a ray from 900 units away at two small handles and checks which one answers.
 */
import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { PointerRay } from '../../geometry/pointerRay';
import { Viewport } from '../../scene/viewport';
import { HandleCubes, type PointHandle } from './pointHandles';

const at = (x: number): PointHandle => ({
  sheet: 0,
  kind: 'drawn',
  item: 0,
  corner: -1,
  position: new Vector3(x, 0, 0),
});

test('a handle far away is met by a pointer that misses it by three pixels, and of two the nearer one', () => {
  const camera = new Viewport().getActiveCamera();
  camera.position.set(0, 0, 900);
  const cubes = new HandleCubes([at(0), at(6)]);
  cubes.updateCamera(camera);
  const pointer = new PointerRay(new Vector3(), new Vector3(0, 0, -1));
  pointer.setPicture(camera, 750, false);
  const find = (x: number) => {
    pointer.ray.origin.set(x, 0, 900);
    return pointer.intersectObject(cubes).map(({ instanceId }) => instanceId);
  };
  // 2.8 is nearer to the handle at 0, with 3.2 left to the one at 6; 3.4 is 2.6 from the second,
  // and 30 is out of reach of both.
  expect([0.1, -2.5, 2.8, 3.4, 30].map(find)).toEqual([[0], [0], [0], [1], []]);
});
