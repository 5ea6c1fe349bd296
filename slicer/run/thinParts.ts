import type { Vector3Like } from 'three';
import { floatsOf, type LayerOptimized } from '../../platform/slicing-engine/schema';
import { isModelLine } from './absentPieces';

const MOST_PLANES = 32;
const LINES = 128;
/** The lines run obliquely, so that no wall goes unnoticed between two of them. */
const [COS, SIN] = [Math.cos(0.37), Math.sin(0.37)];
const alongLine = (x: number, y: number) => x * COS + y * SIN;
const acrossLines = (x: number, y: number) => y * COS - x * SIN;

/** Of a section that a layer should have, less may go missing at sharp corners. */
const LEAST_SHARE = 0.003;
const LEAST_VOLUME = 1;

interface Crossing {
  at: number;
  /** 1 where the line enters a solid, -1 where it leaves one; solids may overlap. */
  turn: number;
}

interface Span {
  from: number;
  to: number;
  isPrinted: boolean;
}

const isPrinted = (span: Span) => span.isPrinted;
const sumOf = (spans: readonly Span[]) => spans.reduce((sum, { from, to }) => sum + to - from, 0);

/** Planes and lines stand half way between whole numbers. */
const placesWithin = (from: number, to: number, count: number): [first: number, end: number] => [
  Math.max(0, Math.ceil(from - 0.5)),
  Math.min(count, Math.ceil(to - 0.5)),
];

/** A line that enters a solid and never leaves it, or the other way round. */
const meetsGap = (crossings: readonly Crossing[]) => crossings.reduce((depth, { turn }) => depth + turn, 0) !== 0;

/** What the lines meet inside the solid; nothing where its surface is open. */
function toSpans(crossings: Crossing[]): Span[] {
  if (meetsGap(crossings)) return [];
  const spans: Span[] = [];
  let depth = 0;
  for (const { at, turn } of crossings.sort((one, other) => one.at - other.at)) {
    if (depth === 0) spans.push({ from: at, to: at, isPrinted: false });
    depth += turn;
    spans[spans.length - 1].to = at;
  }
  return spans;
}

interface Move {
  fromAt: number;
  from: number;
  toAt: number;
  to: number;
}

/** Sections through one object at even heights, to be compared with what is printed there. */
class SectionedPiece {
  readonly hasGaps: boolean;
  readonly #step: number;
  readonly #left: number;
  readonly #spacing: number;
  readonly #planes: Span[][][];

  /** Three corners a triangle, with the underside at 0. */
  constructor(meshes: readonly Float32Array[], layerHeight: number) {
    let [top, left, right] = [0, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
    for (const p of meshes) {
      for (let at = 0; at < p.length; at += 3) {
        const place = acrossLines(p[at], p[at + 1]);
        top = Math.max(top, p[at + 2]);
        left = Math.min(left, place);
        right = Math.max(right, place);
      }
    }
    const count = Math.max(1, Math.min(MOST_PLANES, Math.round(top / layerHeight)));
    this.#step = top / count;
    this.#left = left;
    this.#spacing = (right - left) / LINES;
    const planes = Array.from({ length: count }, () => Array.from({ length: LINES }, (): Crossing[] => []));
    for (const p of meshes) for (let at = 0; at < p.length; at += 9) this.#cut(p, at, planes);
    this.hasGaps = planes.flat().some(meetsGap);
    this.#planes = planes.map((lines) => lines.map(toSpans));
  }

  noteLayer(bottom: number, top: number, { pathSegment }: LayerOptimized, origin: Vector3Like, reach: number): void {
    const [first, end] = placesWithin(bottom / this.#step, top / this.#step, this.#planes.length);
    if (first >= end) return;
    for (const { points, lineType } of pathSegment) {
      const ends = floatsOf(points).map((value, at) => value + (at % 2 ? origin.y : origin.x));
      for (let at = 0; at < lineType.length; at++) {
        if (!isModelLine(lineType[at])) continue;
        const [x, y, toX, toY] = ends.subarray(at * 2);
        const move = {
          fromAt: alongLine(x, y),
          from: acrossLines(x, y),
          toAt: alongLine(toX, toY),
          to: acrossLines(toX, toY),
        };
        for (let plane = first; plane < end; plane++) this.#mark(move, this.#planes[plane], reach);
      }
    }
  }

  /** The highest section of which something is printed; below 0 without any. */
  get #highest(): number {
    return this.#planes.findLastIndex((lines) => lines.some((spans) => spans.some(isPrinted)));
  }

  get isMet(): boolean {
    return this.#highest >= 0;
  }

  lacksParts(thickness: number): boolean {
    const highest = this.#highest;
    // Its height is rounded to whole layers.
    const rounding = highest + 1 + thickness / this.#step;
    const losses = this.#planes.map((lines, plane) => {
      if (plane > highest && plane <= rounding) return 0;
      const spans = lines.flat();
      const missing = sumOf(spans.filter((span) => !isPrinted(span)));
      return missing > LEAST_SHARE * sumOf(spans) ? missing : 0;
    });
    // So is that of steps and curves within it, where one section alone lacks something.
    const lasting = losses.map((loss, plane) => {
      const neighbours = [plane - 1, plane + 1].flatMap((beside) => losses[beside] ?? []);
      return Math.min(loss, Math.max(...(neighbours.length > 0 ? neighbours : [loss])));
    });
    return lasting.reduce((sum, loss) => sum + loss, 0) * this.#spacing * this.#step >= LEAST_VOLUME;
  }

  #cut(p: Float32Array, triangle: number, planes: Crossing[][][]): void {
    const heights = [p[triangle + 2], p[triangle + 5], p[triangle + 8]];
    const [first, end] = placesWithin(
      Math.min(...heights) / this.#step,
      Math.max(...heights) / this.#step,
      planes.length,
    );
    for (let plane = first; plane < end; plane++) {
      const height = (plane + 0.5) * this.#step;
      const section = { fromAt: 0, from: 0, toAt: 0, to: 0 };
      for (let corner = 0; corner < 3; corner++) {
        const [a, b] = [triangle + corner * 3, triangle + ((corner + 1) % 3) * 3];
        const isRising = p[b + 2] > height;
        if (isRising === p[a + 2] > height) continue;
        const share = (height - p[a + 2]) / (p[b + 2] - p[a + 2]);
        const [x, y] = [p[a] + share * (p[b] - p[a]), p[a + 1] + share * (p[b + 1] - p[a + 1])];
        if (isRising) [section.fromAt, section.from] = [alongLine(x, y), acrossLines(x, y)];
        else [section.toAt, section.to] = [alongLine(x, y), acrossLines(x, y)];
      }
      this.#cross(section, planes[plane]);
    }
  }

  #cross({ fromAt, from, toAt, to }: Move, lines: Crossing[][]): void {
    const [first, end] = this.#linesWithin(Math.min(from, to), Math.max(from, to));
    for (let line = first; line < end; line++) {
      const share = (this.#placeOf(line) - from) / (to - from);
      lines[line].push({ at: fromAt + share * (toAt - fromAt), turn: to > from ? 1 : -1 });
    }
  }

  #mark({ fromAt, from, toAt, to }: Move, lines: Span[][], reach: number): void {
    const [first, end] = this.#linesWithin(Math.min(from, to) - reach, Math.max(from, to) + reach);
    for (let line = first; line < end; line++) {
      // The stretch of the move that is near enough to the line.
      const shares = [-reach, reach].map((side) =>
        from === to ? Number(side > 0) : Math.min(1, Math.max(0, (this.#placeOf(line) + side - from) / (to - from))),
      );
      const places = shares.map((share) => fromAt + share * (toAt - fromAt));
      const [left, right] = [Math.min(...places) - reach, Math.max(...places) + reach];
      for (const span of lines[line]) span.isPrinted ||= span.from <= right && span.to >= left;
    }
  }

  #placeOf(line: number): number {
    return this.#left + (line + 0.5) * this.#spacing;
  }

  #linesWithin(from: number, to: number): [first: number, end: number] {
    return placesWithin((from - this.#left) / this.#spacing, (to - this.#left) / this.#spacing, LINES);
  }
}

interface LackingPiece {
  /** Its place in the list of objects. */
  at: number;
  /** The engine leaves out layers whose outline is open, however thick they are. */
  hasGaps: boolean;
}

/** Finds what the engine leaves out without a word, mostly because it is thinner than a line. */
export class ThinParts {
  readonly #pieces: SectionedPiece[];
  #ground = 0;
  #top = 0;

  /** All in the page's coordinates, from which the layers differ by `origin`. */
  constructor(
    pieces: readonly (readonly Float32Array[])[],
    readonly origin: Vector3Like,
    readonly layerHeight: number,
    readonly lineWidth: number,
  ) {
    this.#pieces = pieces.map((meshes) => new SectionedPiece(meshes, layerHeight));
  }

  noteLayer(layer: LayerOptimized): void {
    const { id, height, thickness } = layer;
    if (id < 0) return;
    // Below it lies the raft.
    if (id === 0) this.#ground = this.#top = height - thickness;
    // Layers may vary in height; a wider gap holds nothing.
    const bottom = Math.max(this.#top, height - 2 * thickness);
    this.#top = height;
    const [from, to] = [bottom - this.#ground, height - this.#ground];
    for (const piece of this.#pieces) piece.noteLayer(from, to, layer, this.origin, this.lineWidth);
  }

  /** Without those of which nothing is printed, when they are known as absent. */
  list(absent: readonly number[]): LackingPiece[] {
    return this.#pieces.flatMap((piece, at) => {
      const isAbsent = !piece.isMet && absent.includes(at);
      return !isAbsent && piece.lacksParts(this.layerHeight) ? { at, hasGaps: piece.hasGaps } : [];
    });
  }
}
