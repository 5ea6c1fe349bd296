import { THREEkv } from '../../base/namespace';
import { publish } from '../../base/utilities';
import { pointInPathTest } from '../outlines/paths';
import '../utilities';

type Numbers = ArrayLike<number>;

/** Takes x, y and z of three corners. */
type TriangleCallback = (...corners: [number, number, number, number, number, number, number, number, number]) => void;

/** A place on a contour that moves once along it. */
class Cursor {
  place = 0;
  stepsLeft: number;
  /** Since the other contour's last step. */
  #stepsInRow = 0;
  readonly size: number;

  constructor(
    private readonly flat: Numbers,
    private readonly spatial: Numbers,
    readonly isOpen: boolean,
  ) {
    this.size = flat.length / 2;
    this.stepsLeft = isOpen ? this.size - 1 : this.size;
  }

  get next(): number {
    return (this.place + 1) % this.size;
  }

  distance(own: number, other: Cursor, theirs: number): number {
    return (
      (this.flat[own * 2] - other.flat[theirs * 2]) ** 2 + (this.flat[own * 2 + 1] - other.flat[theirs * 2 + 1]) ** 2
    );
  }

  corner(): [x: number, y: number, z: number] {
    return [this.spatial[this.place * 3], this.spatial[this.place * 3 + 1], this.spatial[this.place * 3 + 2]];
  }

  /** Once round a single place of the other contour, it would come back to a line that two triangles share already. */
  mustWaitFor(other: Cursor): boolean {
    return !this.isOpen && other.size > 1 && other.stepsLeft > 0 && this.#stepsInRow === this.size - 1;
  }

  advance(other: Cursor): this {
    this.place = this.next;
    this.stepsLeft--;
    this.#stepsInRow++;
    other.#stepsInRow = 0;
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

/** Stitches a band between two contours by the distances of their flat points, always over the shorter diagonal. */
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
  const [a, b] = [new Cursor(flatA, spatialA, isOpenA), new Cursor(flatB, spatialB, isOpenB)];
  if (a.size === 0 || b.size === 0) return;
  moveToNearestPair(a, b);
  while (a.stepsLeft + b.stepsLeft > 0) {
    const prefersB = b.distance(b.next, a, a.place) < a.distance(a.next, b, b.place);
    const takesB = a.stepsLeft === 0 || a.mustWaitFor(b) || (prefersB && b.stepsLeft > 0 && !b.mustWaitFor(a));
    const [onA, onB] = [a.corner(), b.corner()];
    const added = (takesB ? b.advance(a) : a.advance(b)).corner();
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
