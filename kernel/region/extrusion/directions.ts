import { Matrix3, Vector3 } from 'three';
import { NO_ID } from '../../geometry/layout';
import type { Grouping, PickedSurface } from './pickedSurface';

/** By the fans of a grouping: the way that each goes for a distance of 1. */
export type Directions = Map<number, Vector3>;

const STRAIGHT = 1 - 1e-8;
/** Keeps the mitre of a needle within ten times the distance. */
const SHARPEST_MITRE = 0.02;
const DAMPING = 0.01;
const REFINEMENTS = 12;
/** A normal that differs less from those before it belongs to a curved surface, not to a crease. */
const CREASE = 0.3;
const MOST_RELAXATIONS = 2e7;

/** The way that keeps a distance of 1 to two lines with these unit perpendiculars. */
export const mitreOf = (one: Vector3, other: Vector3): Vector3 =>
  new Vector3().addVectors(one, other).divideScalar(Math.max(1 + one.dot(other), SHARPEST_MITRE));

/** Each fan with its corners, in the order of the first ones; never all at once, since there may be half a million. */
function* listFans(
  { corners, twinOf }: PickedSurface,
  { fanOf }: Grouping,
): Generator<[fan: number, corners: number[]]> {
  const [nextOf, lastOf] = [new Int32Array(twinOf.length).fill(NO_ID), new Int32Array(twinOf.length)];
  for (const corner of corners) {
    if (fanOf[corner] !== corner) nextOf[lastOf[fanOf[corner]]] = corner;
    lastOf[fanOf[corner]] = corner;
  }
  for (const fan of corners) {
    if (fanOf[fan] !== fan) continue;
    const members: number[] = [];
    for (let corner = fan; corner !== NO_ID; corner = nextOf[corner]) members.push(corner);
    yield [fan, members];
  }
}

const dropRepeated = (normals: readonly Vector3[]): Vector3[] =>
  normals.filter((normal, at) => normals.findIndex((one) => one.dot(normal) > STRAIGHT) === at);

export function directFans(surface: PickedSurface, grouping: Grouping, direct: (normals: Vector3[]) => Vector3) {
  const directions: Directions = new Map();
  for (const [fan, corners] of listFans(surface, grouping)) {
    const normals = corners.map((corner) => surface.normals[corner >> 2]);
    directions.set(fan, direct(normals.length > 1 ? dropRepeated(normals) : normals));
  }
  return directions;
}

export const meanNormal = (normals: readonly Vector3[]): Vector3 =>
  normals.reduce((sum, normal) => sum.add(normal), new Vector3()).normalize();

/** The shortest way that is as nearly 1 along each normal as can be. */
export function keepDistanceToAll(normals: readonly Vector3[]): Vector3 {
  const matrix = new Matrix3().multiplyScalar(DAMPING);
  const sum = new Vector3();
  for (const normal of normals) {
    sum.add(normal);
    for (let at = 0; at < 9; at++)
      matrix.elements[at] += normal.getComponent(at % 3) * normal.getComponent((at / 3) | 0);
  }
  matrix.invert();
  const way = meanNormal(normals);
  for (let round = 0; round < REFINEMENTS; round++) way.multiplyScalar(DAMPING).add(sum).applyMatrix3(matrix);
  return way;
}

interface BorderSide {
  fan: number;
  length: number;
  along: Vector3;
  inward: Vector3;
}

function walkBorders(surface: PickedSurface, { border, fanOf }: Grouping): BorderSide[][] {
  const leaving = new Map(border.map((corner) => [fanOf[corner], corner]));
  const loops: BorderSide[][] = [];
  for (const first of leaving.values()) {
    const loop: BorderSide[] = [];
    for (let corner: number | undefined = first; corner !== undefined; ) {
      const next = surface.next(corner);
      const along = surface.pointOf(next).sub(surface.pointOf(corner));
      const inward = new Vector3().crossVectors(surface.normals[corner >> 2], along).normalize();
      loop.push({ fan: fanOf[corner], length: along.length(), along: along.normalize(), inward });
      leaving.delete(fanOf[corner]);
      corner = leaving.get(fanOf[next]);
    }
    loops.push(loop);
  }
  return loops;
}

/** Corners go along their mitres; what lies between two of them is spread evenly. */
function directBorder(loop: readonly BorderSide[], directions: Directions): void {
  const sideAt = (at: number) => loop[(at + loop.length) % loop.length];
  const mitreAt = (at: number) => mitreOf(sideAt(at - 1).inward, sideAt(at).inward);
  const corners = [...loop.keys()].filter((at) => sideAt(at - 1).along.dot(sideAt(at).along) < STRAIGHT);
  if (corners.length === 0) corners.push(...loop.keys());
  for (const [index, from] of corners.entries()) {
    const to = corners[index + 1] ?? corners[0] + loop.length;
    const run = Array.from({ length: to - from }, (_, at) => sideAt(from + at));
    const whole = run.reduce((sum, { length }) => sum + length, 0);
    const [start, end] = [mitreAt(from), mitreAt(to)];
    let walked = 0;
    for (const { fan, length } of run) {
      directions.set(fan, new Vector3().lerpVectors(start, end, walked && walked / whole));
      walked += length;
    }
  }
}

/** Each inner vertex takes the mean of its neighbours, by over-relaxation. */
function relax(inner: readonly { way: Vector3; neighbours: Vector3[] }[]): void {
  const across = Math.sqrt(inner.length) + 1;
  const rounds = Math.min(4 * across + 20, MOST_RELAXATIONS / inner.length);
  const overshoot = 2 / (1 + Math.sin(Math.PI / Math.max(2, Math.min(across, rounds / 4))));
  const mean = new Vector3();
  for (let round = 0; round < rounds; round++) {
    for (const { way, neighbours } of inner) {
      mean.set(0, 0, 0);
      for (const neighbour of neighbours) mean.add(neighbour);
      way.lerp(mean.divideScalar(neighbours.length), overshoot);
    }
  }
}

function keepOnSurface(way: Vector3, normals: readonly Vector3[]): void {
  const barred: Vector3[] = [];
  for (const normal of normals) {
    const rest = barred.reduce((left, one) => left.addScaledVector(one, -left.dot(one)), normal.clone());
    if (rest.length() < CREASE) continue;
    barred.push(rest.normalize());
    way.addScaledVector(rest, -way.dot(rest));
  }
}

/** Every side of the border moves inwards in its face's plane, and the inside gives way. */
export function findInsetDirections(surface: PickedSurface, grouping: Grouping): Directions {
  const directions: Directions = new Map();
  for (const loop of walkBorders(surface, grouping)) directBorder(loop, directions);
  const innerFans = [...listFans(surface, grouping)].filter(([fan]) => !directions.has(fan));
  for (const [fan] of innerFans) directions.set(fan, new Vector3());
  const wayOf = (corner: number) => directions.get(grouping.fanOf[corner]) ?? new Vector3();
  relax(innerFans.map(([fan, corners]) => ({ way: wayOf(fan), neighbours: corners.map(surface.next).map(wayOf) })));
  for (const [fan, corners] of innerFans) {
    keepOnSurface(
      wayOf(fan),
      corners.map((corner) => surface.normals[corner >> 2]),
    );
  }
  return directions;
}
