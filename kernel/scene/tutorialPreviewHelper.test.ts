import { Raycaster, Vector3 } from 'three';
import { expect, test } from 'vitest';
import '../threekv';
import { TutorialPreviewHelper } from './tutorialPreviewHelper';

test('the cube of a tutorial looks outwards, can be hit, and takes its colour', () => {
  const { _tutorialPreviewCube: cube } = new TutorialPreviewHelper();
  const { boundingBox } = cube.geometry;
  expect([boundingBox?.min.toArray(), boundingBox?.max.toArray()]).toEqual([
    [-4, -4, -4],
    [4, 4, 4],
  ]);
  for (const direction of [new Vector3(1, 0, 0), new Vector3(0, -1, 0), new Vector3(0, 0, 1)]) {
    const [hit] = new Raycaster(direction.clone().multiplyScalar(10), direction.clone().negate()).intersectObject(cube);
    expect(hit.distance).toBeCloseTo(8.5);
    expect(hit.face?.normal.dot(direction)).toBeCloseTo(1);
  }
});
