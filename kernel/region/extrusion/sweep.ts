import { Quaternion, Vector3 } from 'three';
import { PathSweep } from '../../algorithms/pathSweep';
import { EPSILON } from '../../base/constants';

/** Carries the points of one contour along a path. */
export interface Sweep {
  /** The path leaves against the contour's normal. */
  isInward: boolean;
  /** Where the point is at each bend of the path, and at its end. */
  carry(point: Vector3): Vector3[];
}

export type SweepBuilder = (centre: Vector3, normal: Vector3, alignToNormal: boolean) => Sweep;

/** The path is given in the frame of the mesh; its shape counts, from the end that is nearer to the contour. */
export function buildPathSweep(
  path: readonly Vector3[],
  ...[centre, normal, alignToNormal]: Parameters<SweepBuilder>
): Sweep {
  const points = path.filter((point, at) => at === 0 || point.distanceTo(path[at - 1]) > EPSILON);
  if (points.length < 2) throw new Error('The path has no length.');
  if (points[points.length - 1].distanceTo(centre) < points[0].distanceTo(centre)) points.reverse();
  const leaving = points[1].clone().sub(points[0]).normalize();
  const isInward = !alignToNormal && leaving.dot(normal) < 0;
  const [pathTurn, sectionTurn] = [new Quaternion(), new Quaternion()];
  if (alignToNormal) pathTurn.setFromUnitVectors(leaving, normal);
  else sectionTurn.setFromUnitVectors(isInward ? normal.clone().negate() : normal, leaving);
  const samples = points.map((point) => point.clone().sub(points[0]).applyQuaternion(pathTurn).add(centre));
  const sweep = new PathSweep(samples, { closed: false, follow: true, taper: 0, taperCentre: 0 });
  const axes = [sweep.frames.normals[0], sweep.frames.binormals[0], sweep.frames.tangents[0]];
  const offset = new Vector3();
  return {
    isInward,
    carry(point) {
      offset.subVectors(point, centre).applyQuaternion(sectionTurn);
      const [x, y, z] = axes.map((axis) => offset.dot(axis));
      return samples.slice(1).map((_, at) => sweep.place({ x, y, z }, at + 1));
    },
  };
}
