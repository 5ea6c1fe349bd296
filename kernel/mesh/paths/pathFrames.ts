import { Ray, Vector3 } from 'three';
import { THREEkv } from '../../base/namespace';
import { SketchPlane } from '../../drawing/drawingPlane';

/** The frames of a section that is swept along a path, one per point. */
export interface PathFrames {
  /** The normals of the planes that the sections lie in. */
  tangents: Vector3[];
  /** The x axes of the sections; stretched where the path turns, so that the tube keeps its thickness. */
  normals: Vector3[];
  binormals: Vector3[];
  /** The length of the path up to each point. */
  distances: number[];
}

/** The largest slant of a way that counts as upright. */
const UPRIGHT = 1e-4;

const plane = new SketchPlane(false);
const ray = new Ray();
const hit = new Vector3();

const directionTo = (from: Vector3, to: Vector3) => new Vector3().subVectors(to, from).normalize();
const middleOf = (one: Vector3, other: Vector3) => new Vector3().addVectors(one, other).multiplyScalar(0.5).normalize();

/** Moves an axis along a segment into the section plane at its end. */
function carry(axis: Vector3, from: Vector3, to: Vector3): Vector3 {
  ray.origin.addVectors(from, axis);
  ray.direction.subVectors(to, from).normalize();
  const slope = plane._normal.dot(ray.direction);
  // A path that turns straight back never meets the plane: the axis stays as it is.
  if (slope === 0) return axis.clone();
  hit.copy(ray.origin).addScaledVector(ray.direction, -plane.distanceToVectorWithoutAbs(ray.origin) / slope);
  return new Vector3().subVectors(hit, to);
}

/** One frame for all points. */
function repeatFrame(frames: PathFrames, count: number, tangent: Vector3): void {
  for (let point = 0; point < count; point++) {
    frames.tangents.push(tangent.clone());
    frames.normals.push(plane._dx.clone());
    frames.binormals.push(plane._dy.clone());
  }
}

/** The length of the path up to each point. */
export function measureDistances(points: readonly Vector3[]): number[] {
  let length = 0;
  return points.map((point, index) => {
    if (index > 0) length += point.distanceTo(points[index - 1]);
    return length;
  });
}

/** Where the section at a point lies: halfway between its segments, or square to the only one. */
function tangentAt(points: readonly Vector3[], index: number, closed: boolean): Vector3 {
  const last = points.length - 1;
  if (!closed && index === 0) return directionTo(points[0], points[1]);
  if (!closed && index === last) return directionTo(points[last - 1], points[last]);
  const previous = points[index === 0 ? last : index - 1];
  const next = points[index === last ? 0 : index + 1];
  return middleOf(directionTo(previous, points[index]), directionTo(points[index], next));
}

/** What is up for who looks along a way: on an upright one not the height, or it would turn by rounding errors. */
export function findUp({ x, y, z }: Vector3): Vector3 {
  const isUpright = Math.hypot(x, z) < UPRIGHT * Math.abs(y);
  return isUpright ? new Vector3(0, 0, Math.sign(y)) : new Vector3(0, 1, 0);
}

/**
 * The frames along a path; with `follow` the sections turn with it, else all stand like the first. The first binormal
 * looks up, or where it is told to.
 */
export function ImprovedFranetFrames(
  points: readonly Vector3[],
  closed: boolean,
  follow: boolean,
  up?: Vector3,
): PathFrames {
  const frames: PathFrames = { tangents: [], normals: [], binormals: [], distances: measureDistances(points) };
  if (points.length < 2) return frames;
  const isRing = closed && points.length > 2;
  const first = tangentAt(points, 0, isRing);
  plane.setFromPointAndNormal(points[0], first, up ?? findUp(first));
  if (!follow || points.length === 2) {
    repeatFrame(frames, points.length, first);
    return frames;
  }
  const last = points.length - 1;
  // Square to the closing leg: axes that begin in a mitre would make the whole ring thinner.
  const closing = directionTo(points[last], points[0]);
  if (isRing) plane.setFromPointAndNormal(points[last], closing, up ?? findUp(closing));
  let normal = plane._dx.clone();
  let binormal = plane._dy.clone();
  for (const [index, point] of points.entries()) {
    const tangent = tangentAt(points, index, isRing);
    plane.setFromPointAndNormal(point, tangent);
    if (index > 0 || isRing) {
      const previous = points[index === 0 ? last : index - 1];
      normal = carry(normal, previous, point);
      binormal = carry(binormal, previous, point);
    }
    frames.tangents.push(tangent);
    frames.normals.push(normal);
    frames.binormals.push(binormal);
  }
  return frames;
}

declare module '../../base/namespace' {
  interface KernelMembers {
    ImprovedFranetFrames: typeof ImprovedFranetFrames;
  }
}

THREEkv.ImprovedFranetFrames = ImprovedFranetFrames;
