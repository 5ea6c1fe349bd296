import { Box3 } from 'three';
import { BoxGrid } from '../../base/boxGrid';
import { PairTable } from '../../base/pairTable';
import { PointTable } from '../../base/weld';

interface OutlinePoint {
  x: number;
  y: number;
}

/** The outlines of a drawing: x and y of all their points, and the number of points before each outline and at the end. */
export interface OutlineList {
  points: Float64Array<ArrayBuffer>;
  starts: Uint32Array<ArrayBuffer>;
}

/** From the worker: how far it is, then the outlines, or that there are too many crossings. */
export type CrossingsMessage = { done: number; total: number } | { outlines: OutlineList | undefined };

const EPSILON = 1e-9;
/** Nearer than that to an end of a line, a crossing is that end. */
const SAME_POINT = 1e9 * Number.EPSILON;
const SHARED = -1;
/** No sketch could hold so many, and they would fill the memory first. */
const MOST_CROSSINGS = 1_000_000;

/** How far along the segment the point lies, from 0 to 1; undefined beside it. */
function placeOn(a: OutlinePoint, b: OutlinePoint, point: OutlinePoint): number | undefined {
  const [dx, dy] = [b.x - a.x, b.y - a.y];
  const square = dx * dx + dy * dy;
  if (square === 0) return undefined;
  const place = ((point.x - a.x) * dx + (point.y - a.y) * dy) / square;
  const distance = Math.abs((point.x - a.x) * dy - (point.y - a.y) * dx) / Math.sqrt(square);
  return distance <= EPSILON && place >= 0 && place <= 1 ? place : undefined;
}

function crossSegments(a: OutlinePoint, b: OutlinePoint, c: OutlinePoint, d: OutlinePoint): OutlinePoint[] {
  const [ux, uy, vx, vy] = [b.x - a.x, b.y - a.y, d.x - c.x, d.y - c.y];
  const turn = ux * vy - uy * vx;
  if (Math.abs(turn) <= EPSILON * Math.hypot(ux, uy) * Math.hypot(vx, vy)) {
    // Lines on top of each other meet where either ends.
    return [
      ...[c, d].filter((point) => placeOn(a, b, point) !== undefined),
      ...[a, b].filter((point) => placeOn(c, d, point) !== undefined),
    ];
  }
  const first = ((c.x - a.x) * vy - (c.y - a.y) * vx) / turn;
  const second = ((c.x - a.x) * uy - (c.y - a.y) * ux) / turn;
  const isWithin = (place: number) => place >= -EPSILON && place <= 1 + EPSILON;
  return isWithin(first) && isWithin(second) ? [{ x: a.x + first * ux, y: a.y + first * uy }] : [];
}

/** The lines of all outlines, each once: what is drawn over and over costs no more than once. */
class Lines {
  readonly #corners = new PointTable();
  readonly #lines = new PairTable();
  /** The only outline that has the line, or that several have it. */
  readonly #owners: number[] = [];

  constructor({ points, starts }: OutlineList) {
    for (let outline = 0; outline + 1 < starts.length; outline++) {
      let previous = -1;
      for (let point = starts[outline]; point < starts[outline + 1]; point++) {
        const corner = this.#corners.add(points[point * 2], points[point * 2 + 1], 0);
        if (previous >= 0 && previous !== corner) this.#own(this.#lines.add(previous, corner), outline);
        previous = corner;
      }
    }
  }

  get count(): number {
    return this.#lines.size;
  }

  #own(line: number, outline: number): void {
    const owner = this.#owners[line] ?? outline;
    this.#owners[line] = owner === outline ? outline : SHARED;
  }

  areOfOneOutline(line: number, other: number): boolean {
    return this.#owners[line] !== SHARED && this.#owners[line] === this.#owners[other];
  }

  ends(line: number): [OutlinePoint, OutlinePoint] {
    return [this.#corner(this.#lines.low(line)), this.#corner(this.#lines.high(line))];
  }

  find(a: OutlinePoint, b: OutlinePoint): number {
    return this.#lines.find(this.#corners.find(a.x, a.y, 0), this.#corners.find(b.x, b.y, 0));
  }

  #corner(id: number): OutlinePoint {
    const { coordinates } = this.#corners;
    return { x: coordinates[id * 3], y: coordinates[id * 3 + 1] };
  }
}

const areEqual = (a: OutlinePoint, b: OutlinePoint) => Math.hypot(a.x - b.x, a.y - b.y) <= SAME_POINT;

/** The crossings in the order in which the line from `a` to `b` comes by, without its ends. */
function sortAlong(a: OutlinePoint, b: OutlinePoint, crossings: readonly OutlinePoint[]): OutlinePoint[] {
  const distance = ({ x, y }: OutlinePoint) => Math.hypot(x - a.x, y - a.y);
  const sorted = [...crossings].sort((one, other) => distance(one) - distance(other));
  let last = a;
  return sorted.filter((point) => {
    if (areEqual(point, last) || areEqual(point, b)) return false;
    last = point;
    return true;
  });
}

function insertCrossings({ points, starts }: OutlineList, lines: Lines, crossings: Map<number, OutlinePoint[]>) {
  const inserted: number[] = [];
  const newStarts = new Uint32Array(starts.length);
  const pointAt = (at: number) => ({ x: points[at * 2], y: points[at * 2 + 1] });
  for (let outline = 0; outline + 1 < starts.length; outline++) {
    for (let at = starts[outline]; at < starts[outline + 1]; at++) {
      const point = pointAt(at);
      const previous = at > starts[outline] ? pointAt(at - 1) : point;
      const onLine = crossings.get(lines.find(previous, point));
      for (const { x, y } of onLine ? sortAlong(previous, point, onLine) : []) inserted.push(x, y);
      inserted.push(point.x, point.y);
    }
    newStarts[outline + 1] = inserted.length / 2;
  }
  return { points: Float64Array.from(inserted), starts: newStarts };
}

/**
 * Gives two outlines a point each wherever they meet, and hands over how many of the lines are done. Nothing where they
 * meet in too many places.
 */
export function* splitAtCrossings(
  outlines: OutlineList,
): Generator<{ done: number; total: number }, OutlineList | undefined> {
  const lines = new Lines(outlines);
  const crossings = new Map<number, OutlinePoint[]>();
  const grid = new BoxGrid();
  const box = new Box3();
  let count = 0;
  const add = (line: number, points: readonly OutlinePoint[]) => {
    const known = crossings.get(line);
    if (known) known.push(...points);
    else crossings.set(line, [...points]);
    count += points.length;
  };
  for (let line = 0; line < lines.count; line++) {
    const [a, b] = lines.ends(line);
    box.min.set(Math.min(a.x, b.x) - EPSILON, Math.min(a.y, b.y) - EPSILON, 0);
    box.max.set(Math.max(a.x, b.x) + EPSILON, Math.max(a.y, b.y) + EPSILON, 0);
    for (const other of grid.find(box)) {
      if (lines.areOfOneOutline(line, other)) continue;
      const points = crossSegments(a, b, ...lines.ends(other));
      if (points.length === 0) continue;
      add(line, points);
      add(other, points);
    }
    if (count > MOST_CROSSINGS) return undefined;
    grid.add(box);
    yield { done: line, total: lines.count };
  }
  return insertCrossings(outlines, lines, crossings);
}
