import { Vector3 } from 'three';
import { THREEkv } from '../../base/namespace';
import { PairTable } from '../../base/pairTable';
import { publish } from '../../base/utilities';
import { PointTable } from '../../base/weld';
import { pointInPathTest } from '../outlines/paths';
import '../utilities';

type Numbers = ArrayLike<number>;

/** Takes x, y and z of three corners. */
type TriangleCallback = (...corners: [number, number, number, number, number, number, number, number, number]) => void;

type Corner = [x: number, y: number, z: number];

const WELD_SCALE = 1e6;

/** A place on a contour that moves once along it. */
class Cursor {
  place = 0;
  stepsLeft: number;
  readonly size: number;
  /** Of the corners; those at one place have the same, also on the other contour. */
  readonly #ids: number[];
  readonly #placeOf: Map<number, number>;

  constructor(
    private readonly flat: Numbers,
    private readonly spatial: Numbers,
    readonly isOpen: boolean,
    points: PointTable,
  ) {
    this.size = flat.length / 2;
    this.stepsLeft = isOpen ? this.size - 1 : this.size;
    this.#ids = Array.from({ length: this.size }, (_, place) => {
      const [x, y, z] = this.corner(place).map((value) => Math.round(value * WELD_SCALE));
      return points.add(x, y, z);
    });
    this.#placeOf = new Map(this.#ids.map((id, place) => [id, place]));
  }

  get id(): number {
    return this.#ids[this.place];
  }

  get next(): number {
    return (this.place + 1) % this.size;
  }

  get nextId(): number {
    return this.#ids[this.next];
  }

  get sides(): [from: number, to: number][] {
    const ends = this.isOpen ? this.#ids.slice(0, -1) : this.#ids;
    return ends.map((id, place) => [id, this.#ids[(place + 1) % this.size]]);
  }

  /** Whether it has yet to pass the corner; its last step leads back to the first. */
  comesTo(id: number): boolean {
    const place = this.#placeOf.get(id);
    if (place === undefined) return false;
    const steps = (place - this.place + this.size) % this.size;
    return steps > 0 && steps < this.stepsLeft + Number(this.isOpen);
  }

  distance(own: number, other: Cursor, theirs: number): number {
    return (
      (this.flat[own * 2] - other.flat[theirs * 2]) ** 2 + (this.flat[own * 2 + 1] - other.flat[theirs * 2 + 1]) ** 2
    );
  }

  corner(place = this.place): Corner {
    return [this.spatial[place * 3], this.spatial[place * 3 + 1], this.spatial[place * 3 + 2]];
  }

  advance(): this {
    this.place = this.next;
    this.stepsLeft--;
    return this;
  }
}

/** An open contour begins at its first point whatever is nearest: it cannot come round to it later. */
function moveToNearestPair(a: Cursor, b: Cursor): void {
  let least = Number.POSITIVE_INFINITY;
  for (let onA = 0; onA < (a.isOpen ? 1 : a.size); onA++) {
    for (let onB = 0; onB < (b.isOpen ? 1 : b.size); onB++) {
      const distance = a.distance(onA, b, onB);
      if (distance >= least) continue;
      least = distance;
      [a.place, b.place] = [onA, onB];
    }
  }
}

/**
 * Whether the next triangle goes on along B. Over the shorter diagonal, but where contours touch they pass that corner
 * together, and no line is drawn that the band or a contour has already: a side with more than two faces is no solid's.
 */
function goesOnAlongB(a: Cursor, b: Cursor, lines: PairTable): boolean {
  if (a.stepsLeft === 0 || b.stepsLeft === 0) return a.stepsLeft === 0;
  const [holdsA, holdsB] = [b.comesTo(a.id), a.comesTo(b.id)];
  if (holdsA !== holdsB) return holdsA;
  const [blocksA, blocksB] = [lines.find(a.nextId, b.id) >= 0, lines.find(a.id, b.nextId) >= 0];
  if (blocksA !== blocksB) return blocksA;
  return b.distance(b.next, a, a.place) < a.distance(a.next, b, b.place);
}

/** Stitches a band between two contours by the distances of their flat points. */
export function createWallsBasedOnDifferentContours2D(
  flatA: Numbers,
  spatialA: Numbers,
  isOpenA: boolean,
  flatB: Numbers,
  spatialB: Numbers,
  isOpenB: boolean,
  flip: boolean | undefined,
  emit: TriangleCallback,
): void {
  const points = new PointTable();
  const [a, b] = [new Cursor(flatA, spatialA, isOpenA, points), new Cursor(flatB, spatialB, isOpenB, points)];
  if (a.size === 0 || b.size === 0) return;
  moveToNearestPair(a, b);
  const lines = new PairTable();
  for (const [from, to] of [...a.sides, ...b.sides]) lines.add(from, to);
  while (a.stepsLeft + b.stepsLeft > 0) {
    lines.add(a.id, b.id);
    const [onA, onB] = [a.corner(), b.corner()];
    const added = (goesOnAlongB(a, b, lines) ? b : a).advance().corner();
    if (flip) emit(...onA, ...onB, ...added);
    else emit(...added, ...onB, ...onA);
  }
}

const seenFromAbove = (contour: Numbers) => Array.from(contour).filter((_, at) => at % 3 !== 1);

/** The same for two closed loops that lie one above the other. */
export function createWallsBasedOnDifferentContours(
  a: Numbers,
  b: Numbers,
  flip: boolean | undefined,
  emit: TriangleCallback,
): void {
  createWallsBasedOnDifferentContours2D(seenFromAbove(a), a, false, seenFromAbove(b), b, false, flip, emit);
}

/** The triangles of a band between two outlines that lie one above the other, or in one plane. */
export function stitchOutlines(upper: readonly Vector3[], lower: readonly Vector3[], areOpen = false): Vector3[][] {
  const [a, b] = [upper, lower].map((outline) => outline.flatMap((corner) => corner.toArray()));
  const triangles: Vector3[][] = [];
  const take: TriangleCallback = (...corners) =>
    triangles.push([0, 3, 6].map((at) => new Vector3().fromArray(corners, at)));
  createWallsBasedOnDifferentContours2D(seenFromAbove(a), a, areOpen, seenFromAbove(b), b, areOpen, false, take);
  return triangles;
}

/** 1 inside, 0 outside, -1 on the contour, which lists x and y of each point. */
export function pointInContour({ x, y }: { x: number; y: number }, contour: Numbers): 1 | 0 | -1 {
  const path = Array.from({ length: contour.length / 2 }, (_, at) => ({ X: contour[at * 2], Y: contour[at * 2 + 1] }));
  return path.length < 3 ? 0 : pointInPathTest({ X: x, Y: y }, path);
}

const functions = { createWallsBasedOnDifferentContours, createWallsBasedOnDifferentContours2D, pointInContour };

declare module '../utilities' {
  interface ContourUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.ContourUtils, functions);
