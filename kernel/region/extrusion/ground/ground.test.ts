import { BoxGeometry, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { makeSoupMesh } from '../../../../tests/kernel/meshes';
import { makeProfile, ring, square } from '../../../../tests/kernel/profiles';
import { Profile } from '../../../geometry/profile';
import { groundOf } from './ground';

test('below a turned body the normal is that of the sketch, which is turned as well', async () => {
  const body = await makeSoupMesh(new BoxGeometry(100, 100, 100));
  const sketch = new Profile(makeProfile(square(40), ring(4)));
  for (const [object, turn] of [
    [body, 0.6],
    [sketch, -0.3],
  ] as const) {
    object.rotation.y = turn;
    object.updateMatrix();
  }
  const normal = new Vector3(0, 0, 1).applyAxisAngle(new Vector3(0, 1, 0), 0.9);
  const [ground] = groundOf(sketch, [body])([normal.clone().multiplyScalar(50)]);
  expect(ground?.normal.distanceTo(normal)).toBeLessThan(1e-6);
});
