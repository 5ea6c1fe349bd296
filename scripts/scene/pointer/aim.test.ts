import { BoxGeometry, CylinderGeometry, type Object3D, OrthographicCamera, Vector3 } from 'three';
import { expect, test } from 'vitest';
import type { KernelHit } from '../../../kernel/geometry/contracts';
import { PointerRay } from '../../../kernel/geometry/pointerRay';
import { makeSoupMesh } from '../../../tests/kernel/meshes';
import { isMeant } from './aim';

const post = await makeSoupMesh(new BoxGeometry(4, 40, 40));
const wall = await makeSoupMesh(new BoxGeometry(90, 90, 1).translate(0, 0, -50));
const board = await makeSoupMesh(new BoxGeometry(40, 1, 400).rotateX(0.05));
const round = await makeSoupMesh(new CylinderGeometry(49, 49, 40, 96));

/** Both places are in millimetres, three pixels from each other. */
test.each<
  [string, Object3D[], pixelsPerMillimetre: number, pointer: [number, number], beside: [number, number], boolean]
>([
  ['a post before a wall', [post, wall], 1, [4, 0], [1, 0], true],
  ['a post before nothing', [post], 1, [4, 0], [1, 0], true],
  ['the nearer part of a flat side', [board], 1, [0, 1], [0, -2], false],
  ['the nearer part of a round side', [round], 10, [48.9, 0], [48.6, 0], false],
])('beside the pointer %s is meant, or not', (_, objects, pixels, pointer, beside, expected) => {
  const [under, hit] = [pointer, beside].map(([x, y]) => {
    const ray = new PointerRay(new Vector3(x, y, 300), new Vector3(0, 0, -1));
    ray.setPicture(new OrthographicCamera(-50, 50, 50, -50), 100 * pixels, true);
    return (ray.intersectObjects(objects) as unknown as KernelHit[])[0];
  });
  expect(isMeant(hit, under)).toBe(expected);
});
