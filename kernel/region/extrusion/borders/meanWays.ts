import { Matrix3, Vector3 } from 'three';

const WAY_DAMPING = 0.01;
const REFINEMENTS = 12;

export const meanNormal = (normals: readonly Vector3[]): Vector3 =>
  normals.reduce((sum, normal) => sum.add(normal), new Vector3()).normalize();

/** The shortest way that is as nearly 1 along each normal as can be, and 0 along each of the others. */
export function keepDistanceToAll(normals: readonly Vector3[], others: readonly Vector3[] = []): Vector3 {
  const matrix = new Matrix3().multiplyScalar(WAY_DAMPING);
  const sum = new Vector3();
  for (const normal of normals) sum.add(normal);
  for (const normal of [...normals, ...others]) {
    for (let at = 0; at < 9; at++)
      matrix.elements[at] += normal.getComponent(at % 3) * normal.getComponent((at / 3) | 0);
  }
  matrix.invert();
  const way = meanNormal(normals);
  for (let round = 0; round < REFINEMENTS; round++) way.multiplyScalar(WAY_DAMPING).add(sum).applyMatrix3(matrix);
  return way;
}
