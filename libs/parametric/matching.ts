import { Quaternion, Vector3 } from 'three';
import type { Track } from './track';

/** A place along all outlines (0 to 1) with the distance on this one. */
export type Pin = readonly [share: number, distance: number];

/** Where on an outline the columns of the grid meet it: between the pins the distances grow evenly. */
export type Placement = readonly Pin[];

const SAMPLES = 128;
/** What a start at a joint may cost more than the best start. */
const JOINT_BONUS = 1.001;
const SAME = 1e-9;

const place = new Vector3();
const carried = new Vector3();

function interpolate(placement: Placement, value: number, from: 0 | 1): number {
  const to = from === 0 ? 1 : 0;
  const rises = placement[placement.length - 1][from] >= placement[0][from];
  let next = 1;
  while (next < placement.length - 1 && (rises ? placement[next][from] < value : placement[next][from] > value)) next++;
  const [a, b] = [placement[next - 1], placement[next]];
  return a[to] + ((b[to] - a[to]) * (value - a[from])) / (b[from] - a[from]);
}

export const distanceAt = (placement: Placement, share: number): number => interpolate(placement, share, 0);

/** The share at which the placement comes past a distance. */
export function shareAt(placement: Placement, distance: number, { length, isClosed }: Track): number {
  const [low, high] = [placement[0][1], placement[placement.length - 1][1]].sort((a, b) => a - b);
  let wanted = distance;
  if (isClosed) {
    while (wanted < low - SAME * length) wanted += length;
    while (wanted > high + SAME * length) wanted -= length;
  }
  const share = interpolate(placement, wanted, 1);
  return isClosed ? share - Math.floor(share + SAME) : Math.min(1, Math.max(0, share));
}

export const placeFirst = ({ length }: Track): Placement => [
  [0, 0],
  [1, length],
];

function pointsOf(track: Track, placement: Placement): Vector3[] {
  const last = track.isClosed ? SAMPLES : SAMPLES - 1;
  return Array.from({ length: SAMPLES }, (_, at) => track.at(distanceAt(placement, at / last)));
}

const centerOf = (points: readonly Vector3[]) =>
  points.reduce((sum, point) => sum.add(point), new Vector3()).divideScalar(points.length);

/** The normal about which the points run counter-clockwise; of a straight line nothing. */
function normalOf(points: readonly Vector3[], center: Vector3): Vector3 {
  const normal = new Vector3();
  for (const [at, point] of points.entries()) {
    place.copy(point).sub(center);
    normal.add(place.cross(carried.copy(points[(at + 1) % points.length]).sub(center)));
  }
  return normal.normalize();
}

/** Moves the points of one outline into the plane and centre of the next. */
function carryPoints(points: readonly Vector3[], towards: readonly Vector3[]): Vector3[] {
  const [from, to] = [centerOf(points), centerOf(towards)];
  const [normal, target] = [normalOf(points, from), normalOf(towards, to)];
  const way = to.clone().sub(from);
  const looksAlong = (direction: Vector3) => direction.dot(way) < -SAME * way.length();
  if (looksAlong(normal)) normal.negate();
  if (looksAlong(target) || (Math.abs(target.dot(way)) <= SAME * way.length() && target.dot(normal) < 0))
    target.negate();
  const turn = new Quaternion();
  if (normal.lengthSq() > 0 && target.lengthSq() > 0) turn.setFromUnitVectors(normal, target);
  return points.map((point) => point.clone().sub(from).applyQuaternion(turn).add(to));
}

const squaresBetween = (points: readonly Vector3[], others: readonly Vector3[], shift = 0) =>
  points.reduce((sum, point, at) => sum + point.distanceToSquared(others[(at + shift) % others.length]), 0);

/** A closed track from a distance on, once round in either direction. */
const fromDistance = ({ length }: Track, distance: number, direction: 1 | -1): Placement => [
  [0, distance],
  [1, distance + direction * length],
];

/** Runs through all pins in the direction, or fails when they come in another order. */
function throughPins(track: Track, pins: readonly Pin[], direction: 1 | -1): Placement | undefined {
  const { length, isClosed } = track;
  const ends: Pin[] = isClosed
    ? []
    : [
        [0, direction > 0 ? 0 : length],
        [1, direction > 0 ? length : 0],
      ];
  const sorted = [...ends, ...pins].sort(([one], [other]) => one - other);
  const placed: Pin[] = [];
  for (const [share, distance] of sorted) {
    const last = placed.at(-1);
    if (!last) {
      placed.push([share, distance]);
      continue;
    }
    let ahead = (distance - last[1]) * direction;
    if (isClosed) ahead -= Math.floor(ahead / length + SAME) * length;
    const isSame = share - last[0] < SAME;
    if (isSame && Math.abs(ahead) < 1e-5 * length) continue;
    if (isSame || ahead < SAME * length) return undefined;
    placed.push([share, last[1] + ahead * direction]);
  }
  if (!isClosed) return placed;
  const [first, last] = [placed[0], placed[placed.length - 1]];
  if (Math.abs(last[1] - first[1]) >= length) return undefined;
  const round: Pin[] = [
    [last[0] - 1, last[1] - direction * length],
    ...placed,
    [first[0] + 1, first[1] + direction * length],
  ];
  const start: Pin = [0, distanceAt(round, 0)];
  const inner = placed.filter(([share]) => share > SAME && share < 1 - SAME);
  return [start, ...inner, [1, start[1] + direction * length]];
}

/** The start on a closed track that lies closest; a joint wins over a better place next to it. */
function findStart(
  track: Track,
  guide: readonly Vector3[],
  direction: 1 | -1,
  guideJoints: readonly number[],
): Placement {
  const others = pointsOf(track, fromDistance(track, 0, direction));
  const costs = others.map((_, shift) => squaresBetween(guide, others, shift));
  const best = costs.indexOf(Math.min(...costs));
  const step = track.length / SAMPLES;
  const costFrom = (distance: number) =>
    squaresBetween(guide, pointsOf(track, fromDistance(track, distance, direction)));
  let [low, high] = [(best - 1) * step * direction, (best + 1) * step * direction];
  for (let round = 0; round < 24; round++) {
    const third = (high - low) / 3;
    if (costFrom(low + third) < costFrom(high - third)) high -= third;
    else low += third;
  }
  const free = (low + high) / 2;
  const limit = costFrom(free) * JOINT_BONUS + SAME * track.length ** 2;
  const aligned = guideJoints
    .flatMap((share) => track.joints.map((joint) => joint - share * track.length * direction))
    .filter((distance) => {
      const away = Math.abs(distance - free) % track.length;
      return Math.min(away, track.length - away) < 2 * step;
    })
    .find((distance) => costFrom(distance) <= limit);
  return fromDistance(track, aligned ?? free, direction);
}

/** Corner to corner, begun at each of them. */
function pairCorners(track: Track, corners: readonly number[], direction: 1 | -1): Pin[][] {
  const own = direction > 0 ? track.corners : track.corners.toReversed();
  if (corners.length === 0 || corners.length !== own.length) return [];
  const starts = track.isClosed ? own.keys() : [0];
  return Array.from(starts, (start) => corners.map((share, at): Pin => [share, own[(at + start) % own.length]]));
}

export interface Neighbour {
  track: Track;
  placement: Placement;
}

/**
 * Lays an outline on the one before it: both run the same way round, from where they lie closest. Rails pin their
 * contacts together, and so do corners when `keepsCorners` is set and both have as many.
 */
export function matchOutline(before: Neighbour, track: Track, rails: readonly Pin[], keepsCorners: boolean): Placement {
  const points = pointsOf(before.track, before.placement);
  const guide = carryPoints(points, pointsOf(track, placeFirst(track)));
  const sharesOf = (distances: readonly number[]) =>
    distances.map((distance) => shareAt(before.placement, distance, before.track)).sort((one, other) => one - other);
  const corners = keepsCorners ? sharesOf(before.track.corners) : [];
  const candidates = ([1, -1] as const).map((direction) => {
    const free = () => {
      if (rails.length > 0 || !track.isClosed) return [throughPins(track, rails, direction)];
      return [findStart(track, guide, direction, sharesOf(before.track.joints))];
    };
    const cornered = pairCorners(track, corners, direction)
      .map((pins) => throughPins(track, [...pins, ...rails], direction))
      .filter((placement) => placement !== undefined);
    return { cornered, free };
  });
  let possible = candidates.flatMap(({ cornered }) => cornered);
  if (possible.length === 0) possible = candidates.flatMap(({ free }) => free()).filter((one) => one !== undefined);
  const costs = possible.map((placement) => squaresBetween(guide, pointsOf(track, placement)));
  const best = possible[costs.indexOf(Math.min(...costs))];
  if (!best) throw new Error('The rails meet the outlines in different orders.');
  const matched = pointsOf(track, best);
  if (matched.every((point, at) => point.distanceTo(points[at]) < 1e-6 * track.length))
    throw new Error('Two neighbouring outlines lie in the same place.');
  return best;
}
