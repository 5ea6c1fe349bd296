import { Vector3 } from 'three';
import type { PathObject } from '../algorithms/pathObject';
import type { Geometry } from '../geometry/geometry';
import { ImprovedFranetFrames, measureDistances } from '../mesh/paths/pathFrames';
import {
  extrudeLetters,
  joinLetters,
  type Letter,
  type LetterSolid,
  type LetterStyle,
  layOutLetters,
  makeReadingPlane,
} from './lettering';

export interface TextOnPath {
  path: PathObject;
  /** Where the letters face, for a path that runs from left to right as one looks at them. */
  facing: Vector3;
  /** The side of the path on which the letters stand. */
  placement: 'above' | 'center' | 'below';
  /** Keeps the distances between the letters; else they are spread between the ends of the range. */
  keepOriginalSize: boolean;
  /** All in percent of the path. A range that ends where it starts has no room for a letter, and means the whole path. */
  rangeStart: number;
  rangeEnd: number;
  /** In percent of the room that the text leaves. */
  position: number;
  reverse: boolean;
  /** Turns every letter with the path. */
  tangent: boolean;
}

/** Where letters face, by the plane in which they stand. */
export const FACING: Readonly<Record<string, Vector3>> = {
  'Bottom / Top': new Vector3(0, 1, 0),
  'Back / Front': new Vector3(0, 0, 1),
  'Left / Right': new Vector3(-1, 0, 0),
};

/** How one letter stands: unit vectors, the first along its line, the second up, the third to the reader. */
type Stand = readonly [along: Vector3, up: Vector3, facing: Vector3];

const UP = new Vector3(0, 1, 0);
const ALONG = new Vector3(1, 0, 0);
const FRONT = new Vector3(0, 0, 1);
/** How far a leg of a path may lean out of a direction or a plane. */
const ALMOST = 1e-3;
/** Letters that end a hair behind the path still belong to it. */
const OVERHANG = 0.1;
const BASELINES = { above: 0, center: -0.5, below: -1 };

/** Blanks at the ends count like copies of the letter next to them. */
function measureOuterBlanks(letters: readonly Letter[]): Letter[] {
  const first = letters.findIndex(({ width }) => width > 0);
  const last = letters.findLastIndex(({ width }) => width > 0);
  if (first < 0) return [...letters];
  return letters.map((letter, at) => {
    const nearest = Math.max(first, Math.min(at, last));
    if (nearest === at) return letter;
    const { middle, width } = letters[nearest];
    return { outlines: [], middle: middle + (at - nearest) * width, width };
  });
}

/** How far along the path the middle of each letter belongs. */
function spread(letters: readonly Letter[], length: number, settings: TextOnPath): number[] {
  const [first, last] = [letters[0], letters[letters.length - 1]];
  if (settings.keepOriginalSize) {
    // Of several lines the last may be a short one.
    const farthest = letters.reduce((most, letter) => (letter.middle > most.middle ? letter : most));
    const needed = farthest.middle - first.middle + (first.width + farthest.width) / 2;
    const room = needed < length ? length - needed : length;
    const start = (room * settings.position) / 100 + first.width / 2;
    return letters.map(({ middle }) => start + middle - first.middle);
  }
  const { rangeStart, rangeEnd } = settings;
  const [from, to] = rangeStart === rangeEnd ? [0, 100] : [rangeStart, rangeEnd].sort((a, b) => a - b);
  const start = (length * from) / 100 + first.width / 2;
  const end = (length * to) / 100 - last.width / 2;
  return letters.map((_, at) => start + ((end - start) * at) / Math.max(1, letters.length - 1));
}

/** Upright letters that face one way, wherever the path goes. */
function standStill({ facing, reverse }: TextOnPath, points: readonly Vector3[]): Stand {
  const along = new Vector3().crossVectors(UP, facing);
  if (along.lengthSq() < 1e-6) along.copy(ALONG);
  along.normalize();
  const way = points[points.length - 1].clone().sub(points[0]).dot(along);
  const to = facing.clone();
  // Where the path runs against them they would stand in the wrong order.
  if (Math.abs(way) > OVERHANG ? way < 0 : reverse) {
    along.negate();
    to.set(-to.x, to.y, -to.z);
  }
  return [along, new Vector3().crossVectors(to, along), to];
}

/**
 * Where the letters have their tops on the first leg, unless that is simply up. On a ring in the plane of the letters
 * they face as they are told to whichever way it runs; so they do where a path begins upright and up is no answer.
 */
function findFirstTop(points: readonly Vector3[], closedPath: boolean, facing: Vector3): Vector3 | undefined {
  const walk = closedPath ? [points[points.length - 1], ...points] : points;
  const legs = walk.slice(1).map((point, at) => new Vector3().subVectors(point, walk[at]).normalize());
  const [first] = legs;
  const isUpright = ({ x, z }: Vector3) => Math.hypot(x, z) < ALMOST;
  if (!closedPath && !isUpright(first)) return undefined;
  if (legs.every((leg) => Math.abs(leg.dot(facing)) < ALMOST)) {
    const level = Math.sqrt(Math.max(0, 1 - facing.y ** 2));
    return new Vector3().crossVectors(facing, first).multiplyScalar(level).addScaledVector(facing, facing.y);
  }
  if (!isUpright(first)) return undefined;
  const aside = legs.find((leg) => !isUpright(leg));
  if (!aside) return FRONT;
  const side = new Vector3().crossVectors(aside, UP);
  if (side.dot(facing) < -ALMOST) side.negate();
  return side.cross(first);
}

/** Letters that turn with the path and lean as their plane does. */
function standAlong(from: Vector3, to: Vector3, binormal: Vector3, lean: number): Stand {
  const along = new Vector3().subVectors(to, from).normalize();
  const side = new Vector3().crossVectors(along, binormal).normalize();
  const above = new Vector3().crossVectors(side, along);
  const level = Math.sqrt(1 - lean * lean);
  return [
    along,
    above.clone().multiplyScalar(level).addScaledVector(side, -lean),
    side.clone().multiplyScalar(level).addScaledVector(above, lean),
  ];
}

/** The letters of a text one by one along a path; those that find no room on it are left out. */
export function layLettersOnPath(
  text: string,
  style: LetterStyle,
  solid: LetterSolid,
  settings: TextOnPath,
): Geometry[] {
  const letters = measureOuterBlanks(layOutLetters(text, style));
  const { closedPath, points: drawn } = settings.path;
  const points = settings.reverse ? drawn.toReversed() : [...drawn];
  if (points.length < 2 || !letters.some(({ outlines }) => outlines.length > 0)) return [];
  const { binormals } = ImprovedFranetFrames(
    points,
    closedPath,
    true,
    findFirstTop(points, closedPath, settings.facing),
  );
  const walk = closedPath ? [...points, points[0]] : points;
  const distances = measureDistances(walk);
  const length = distances[distances.length - 1];
  const still = settings.tangent ? undefined : standStill(settings, walk);
  const lean = Math.min(1, Math.max(-1, settings.facing.y));
  const targets = spread(letters, length, settings);

  const solids = letters.map(({ outlines, middle }, at) => {
    const target = targets[at];
    if (!(target > -OVERHANG && target < length + OVERHANG)) return undefined;
    const end = distances.findIndex((distance, place) => place > 0 && target < distance + OVERHANG);
    const [from, to] = [walk[end - 1], walk[end]];
    const stand = still ?? standAlong(from, to, binormals[end % points.length], lean);
    const [along, up, facing] = stand;
    const plane = makeReadingPlane();
    plane._center
      .lerpVectors(from, to, (target - distances[end - 1]) / (distances[end] - distances[end - 1]))
      .addScaledVector(along, -middle)
      .addScaledVector(up, BASELINES[settings.placement] * style.height)
      .addScaledVector(facing, solid.depth / 2);
    plane._dx.copy(along);
    plane._dy.copy(up);
    plane._normal.copy(facing).negate();
    plane._constant = -plane._center.dot(plane._normal);
    return extrudeLetters(outlines, plane, solid);
  });
  return solids.filter((letter) => letter !== undefined);
}

export async function makeTextOnPath(...text: Parameters<typeof layLettersOnPath>): Promise<Geometry | undefined> {
  const letters = layLettersOnPath(...text);
  return letters.length > 0 ? joinLetters(letters) : undefined;
}
