import type { PrintSettings } from './printSettings';
import { LineType } from './schema';

type Point = ArrayLike<number>;
type Polygon = [x: number, y: number][];

/** G-code is written to a thousandth of a millimetre. */
const RESOLUTION = 0.001;

const PART_NAMES: Partial<Record<LineType, string>> = {
  [LineType.SkirtBrim]: 'skirt or brim',
  [LineType.Support]: 'support',
  [LineType.SupportInterface]: 'support',
};

export const nameOfPart = (type: LineType, layerId: number) => (layerId < 0 ? 'raft' : (PART_NAMES[type] ?? 'model'));

const isPolygon = (value: unknown): value is Polygon =>
  Array.isArray(value) && value.every((point) => Array.isArray(point) && [point[0], point[1]].every(Number.isFinite));

function readPolygons(text: string): Polygon[] {
  const unreadable = `The disallowed areas "${text}" are no list of polygons. Write them like [[[0,0],[10,0],[0,10]]].`;
  let polygons: unknown;
  try {
    polygons = JSON.parse(text.trim() || '[]');
  } catch {
    throw new Error(unreadable);
  }
  if (!Array.isArray(polygons) || !polygons.every(isPolygon)) throw new Error(unreadable);
  return polygons;
}

/** A place on the plate that the printer keeps free, such as that of a clip. */
class FreeArea {
  readonly #edges: [ax: number, ay: number, dx: number, dy: number][];
  readonly #box: number[];

  constructor(polygon: Polygon) {
    this.#edges = polygon.map(([x, y], index) => {
      const [nextX, nextY] = polygon[(index + 1) % polygon.length];
      return [x, y, nextX - x, nextY - y];
    });
    const [xs, ys] = [0, 1].map((axis) => polygon.map((point) => point[axis]));
    this.#box = [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)];
  }

  /** How far a line reaches in; 0 when it stays outside. */
  reach(from: Point, to: Point): number {
    const box = this.#box;
    if (Math.max(from[0], to[0]) < box[0] || Math.max(from[1], to[1]) < box[1]) return 0;
    if (Math.min(from[0], to[0]) > box[2] || Math.min(from[1], to[1]) > box[3]) return 0;
    const [runX, runY] = [to[0] - from[0], to[1] - from[1]];
    const crossings = this.#edges
      .map(([x, y, dx, dy]) => ((x - from[0]) * dy - (y - from[1]) * dx) / (runX * dy - runY * dx))
      .filter((share) => share > 0 && share < 1);
    const stops = [0, ...crossings.sort((a, b) => a - b), 1];
    const probes = [0, 1, ...stops.slice(1).map((stop, index) => (stop + stops[index]) / 2)];
    return Math.max(...probes.map((share) => this.#depthAt(from[0] + runX * share, from[1] + runY * share)));
  }

  #depthAt(pointX: number, pointY: number): number {
    let inside = false;
    let depth = Number.POSITIVE_INFINITY;
    for (const [x, y, dx, dy] of this.#edges) {
      const [offX, offY] = [pointX - x, pointY - y];
      if (offY < 0 !== offY < dy && offX < (dx * offY) / dy) inside = !inside;
      const share = Math.min(1, Math.max(0, (offX * dx + offY * dy) / (dx * dx + dy * dy) || 0));
      depth = Math.min(depth, Math.hypot(offX - dx * share, offY - dy * share));
    }
    return inside ? depth : 0;
  }
}

const EDGE = 'over the edge of the plate';
/** The preview shows every plate with corners. */
const ROUND_EDGE = 'over the edge of the plate, which is round';
const TOP = 'above the height of the printer';
const BOTTOM = 'below the plate';
const AREA = 'into an area that the printer keeps free';

/** The room in which a printer prints, in the coordinates of its G-code. */
export class BuildVolume {
  readonly #half: number[];
  readonly #centre: number[];
  readonly #height: number;
  readonly #headroom: number;
  readonly #isRound: boolean;
  readonly #freeAreas: FreeArea[];
  #printedTop = 0;
  #worst: { part: string; where: string; distance: number } | undefined;

  constructor(settings: PrintSettings) {
    this.#half = ['machine_width', 'machine_depth'].map((id) => settings.number(id) / 2);
    this.#centre = settings.flag('machine_center_is_zero') ? [0, 0] : this.#half;
    this.#height = settings.number('machine_height');
    this.#headroom = settings.number('layer_height') / 2;
    this.#isRound = settings.text('machine_shape') === 'elliptic';
    // They are counted from the centre, with y towards the front.
    this.#freeAreas = readPolygons(settings.text('machine_disallowed_areas')).map(
      (polygon) => new FreeArea(polygon.map(([x, y]) => [this.#centre[0] + x, this.#centre[1] - y])),
    );
  }

  /** Remembers what sticks out farthest, for `assertFit`. */
  noteExtrusion(from: Point, to: Point, part: string): void {
    this.#printedTop = Math.max(this.#printedTop, to[2]);
    this.#note(part, this.#isRound ? ROUND_EDGE : EDGE, Math.max(this.#beyondPlate(from), this.#beyondPlate(to)));
    if (this.#isTooHigh(to[2])) this.#note(part, TOP, to[2] - this.#height);
    this.#note(part, BOTTOM, -to[2]);
    for (const area of this.#freeAreas) this.#note(part, AREA, area.reach(from, to));
  }

  assertFit(): void {
    if (!this.#worst) return;
    const { part, where, distance } = this.#worst;
    const shown = Number(distance.toFixed(distance < 0.1 ? 3 : 1));
    const otherWay = part === 'model' || part === 'support' ? '' : ', or choose another adhesion';
    const advice =
      where === BOTTOM ? 'Check the heights and gaps in the settings' : `Move or shrink the model${otherWay}`;
    throw new Error(`The print does not fit the printer: the ${part} reaches ${shown} mm ${where}. ${advice}.`);
  }

  isLeftBy(point: Point): boolean {
    return this.#beyondPlate(point) > 0 || this.#isTooHigh(point[2]) || point[2] < 0;
  }

  /** A point within the volume near the given one, and not below what is printed. */
  pullBack(point: Point): number[] {
    const shrink = this.#isRound ? Math.min(1, 1 / this.#radiusOf(point)) : 1;
    const [x, y] = this.#half.map((half, axis) => {
      const offset = (point[axis] - this.#centre[axis]) * shrink;
      const within = Math.min(half, Math.max(-half, offset));
      return this.#centre[axis] + (shrink < 1 ? within - Math.sign(within) * RESOLUTION : within);
    });
    if (point[2] < 0) return [x, y, this.#printedTop];
    return [x, y, this.#isTooHigh(point[2]) ? Math.max(this.#height, this.#printedTop) : point[2]];
  }

  /** A coordinate of the header's bounding box, which must not tell of travels that were pulled back. */
  clamp(axis: number, value: number): number {
    if (axis === 2) return Math.min(value, Math.max(this.#height, this.#printedTop));
    return Math.min(this.#centre[axis] + this.#half[axis], Math.max(this.#centre[axis] - this.#half[axis], value));
  }

  #isTooHigh(z: number): boolean {
    return z > this.#height + this.#headroom + RESOLUTION / 2;
  }

  #note(part: string, where: string, distance: number): void {
    if (distance > (this.#worst?.distance ?? RESOLUTION)) this.#worst = { part, where, distance };
  }

  /** 1 on the rim of a round plate. */
  #radiusOf(point: Point): number {
    const x = (point[0] - this.#centre[0]) / this.#half[0];
    const y = (point[1] - this.#centre[1]) / this.#half[1];
    return Math.sqrt(x * x + y * y);
  }

  #beyondPlate(point: Point): number {
    const x = Math.abs(point[0] - this.#centre[0]);
    const y = Math.abs(point[1] - this.#centre[1]);
    if (!this.#isRound) return Math.max(x - this.#half[0], y - this.#half[1]);
    const radius = this.#radiusOf(point);
    return radius > 1 ? Math.hypot(x, y) * (1 - 1 / radius) : 0;
  }
}
