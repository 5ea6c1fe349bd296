import { Path, type ShapePath, Vector2 } from 'three';
import { SVGLoader } from 'three/examples/jsm/loaders/SVGLoader.js';
import type {
  OutlineBox,
  OutlineData,
  OutlinePair,
  OutlinePoint,
  PairCrossings,
  SvgIntersectionElement,
  SvgIntersectionsMessage,
} from './outlineCrossings';

const BATCH = 10;
const USUAL_PROCESSORS = 10;
/** Nearer than that to an end of a line, a crossing is that end. */
const SAME_POINT = 1e9 * Number.EPSILON;
const CLOSED_ELEMENTS = ['rect', 'circle', 'ellipse', 'polygon'];

/** The outline of one element; answers its points like a shape does. */
export class SvgOutline {
  readonly shape: Vector2[];
  readonly holes: Vector2[][];

  constructor({ shape, holes }: OutlineData) {
    const toVectors = (points: readonly OutlinePoint[]) => points.map(({ x, y }) => new Vector2(x, y));
    this.shape = toVectors(shape);
    this.holes = holes.map(toVectors);
  }

  extractPoints(): { shape: Vector2[]; holes: Vector2[][] } {
    return { shape: this.shape, holes: this.holes };
  }
}

const areEqual = (a: OutlinePoint, b: OutlinePoint) => Math.hypot(a.x - b.x, a.y - b.y) <= SAME_POINT;

function closeOutline(points: Vector2[]): Vector2[] {
  return points.length > 2 && !areEqual(points[0], points[points.length - 1]) ? [...points, points[0].clone()] : points;
}

/** Every piece of a path is an element of its own, so that the path can cross itself. */
function splitPath({ curves, autoClose }: Path): Vector2[][] {
  const pieces = curves.map((curve) => Object.assign(new Path(), { curves: [curve] }).getPoints());
  const [first, last] = [pieces[0]?.[0], pieces.at(-1)?.at(-1)];
  return autoClose && first && last && !areEqual(first, last) ? [...pieces, [last.clone(), first.clone()]] : pieces;
}

function readOutlines({ subPaths, userData }: ShapePath): { tagName: string; shape: Vector2[] }[] {
  const tagName = String((userData as { node?: Element } | undefined)?.node?.nodeName ?? 'path').replace(/^.*:/, '');
  const outlines = subPaths.flatMap((path) => {
    if (tagName === 'path') return splitPath(path);
    const points = path.getPoints();
    return [CLOSED_ELEMENTS.includes(tagName) ? closeOutline(points) : points];
  });
  return outlines.filter(({ length }) => length > 1).map((shape) => ({ tagName, shape }));
}

function boxOf(points: readonly OutlinePoint[]): OutlineBox {
  let [left, top, right, bottom] = [points[0].x, points[0].y, points[0].x, points[0].y];
  for (const { x, y } of points) {
    left = Math.min(left, x);
    right = Math.max(right, x);
    top = Math.min(top, y);
    bottom = Math.max(bottom, y);
  }
  return { x: left, y: top, width: right - left, height: bottom - top };
}

/** The drawing is only read, never put into a page: whatever scripts it holds stay dead. */
function readElements(svgText: string): SvgIntersectionElement[] {
  const { paths } = new SVGLoader().parse(svgText);
  return paths.flatMap(readOutlines).map(({ tagName, shape }) => ({
    tagName,
    bb: boxOf(shape),
    points: { shape: shape.map(({ x, y }) => ({ x, y })), holes: [] },
  }));
}

const doOverlap = (a: OutlineBox, b: OutlineBox) =>
  a.x + a.width >= b.x && b.x + b.width >= a.x && a.y + a.height >= b.y && b.y + b.height >= a.y;

function pairUp(elements: readonly SvgIntersectionElement[]): OutlinePair[] {
  const pairs: OutlinePair[] = [];
  for (let first = 0; first < elements.length; first++) {
    for (let second = first + 1; second < elements.length; second++) {
      if (doOverlap(elements[first].bb, elements[second].bb)) pairs.push([first, second]);
    }
  }
  return pairs;
}

function distanceToSegment({ x, y }: OutlinePoint, a: OutlinePoint, b: OutlinePoint): number {
  const [dx, dy] = [b.x - a.x, b.y - a.y];
  const square = dx * dx + dy * dy;
  const place = square === 0 ? 0 : Math.min(1, Math.max(0, ((x - a.x) * dx + (y - a.y) * dy) / square));
  return Math.hypot(a.x + place * dx - x, a.y + place * dy - y);
}

/** Between the two points whose line runs nearest. */
function insertCrossing(path: OutlinePoint[], point: OutlinePoint): void {
  if (path.length < 2) return;
  const ends = [path[0], path[path.length - 1]];
  if (ends.some((end) => areEqual(end, point))) return;
  if (path.some(({ x, y }) => x === point.x && y === point.y)) return;
  let nearest = 0;
  let least = Number.POSITIVE_INFINITY;
  for (let at = 0; at + 1 < path.length; at++) {
    const distance = distanceToSegment(point, path[at], path[at + 1]);
    if (distance < least) [least, nearest] = [distance, at];
  }
  path.splice(nearest + 1, 0, { x: point.x, y: point.y });
}

/** Hands the pairs out to workers; a worker that fails takes its pairs with it as not crossing. */
function findAllCrossings(
  elements: SvgIntersectionElement[],
  report: (crossings: PairCrossings) => void,
  done: () => void,
): void {
  const pairs = pairUp(elements);
  let next = 0;
  const pool = new Set<Worker>();
  const end = (worker: Worker) => {
    worker.terminate();
    if (pool.delete(worker) && pool.size === 0) done();
  };
  const post = (worker: Worker, message: SvgIntersectionsMessage) => worker.postMessage(message);
  const count = globalThis.navigator?.hardwareConcurrency || USUAL_PROCESSORS;
  for (let number = 0; number < count; number++) pool.add(new Worker(svgIntersections.WORKER_PATH));
  for (const worker of pool) {
    worker.onmessage = ({ data }: MessageEvent<{ intersections?: PairCrossings[] }>) => {
      for (const crossings of data.intersections ?? []) report(crossings);
      if (next < pairs.length) {
        post(worker, { pairs: pairs.slice(next, next + BATCH) });
        next += BATCH;
      } else end(worker);
    };
    worker.onerror = (event) => {
      event.preventDefault();
      end(worker);
    };
    post(worker, { elements });
  }
}

/**
 * Reads a drawing into the outlines of its elements. Wherever two of them cross, both get a point. `done` is called
 * once, later, with the outlines in the order of the drawing.
 */
export function svgIntersections(svgText: string, done: (outlines: SvgOutline[]) => void): void {
  const elements = readElements(svgText);
  const crossings: OutlinePoint[][] = elements.map(() => []);
  findAllCrossings(
    elements,
    ({ pair, points }) => {
      for (const element of pair) crossings[element].push(...points);
    },
    () => {
      for (const [element, { points }] of elements.entries()) {
        for (const path of [points.shape, ...points.holes]) {
          for (const point of crossings[element]) insertCrossing(path, point);
        }
      }
      done(elements.map(({ points }) => new SvgOutline(points)));
    },
  );
}

/** The address of the worker script. */
svgIntersections.WORKER_PATH = 'scripts/worker/svg-intersections';
