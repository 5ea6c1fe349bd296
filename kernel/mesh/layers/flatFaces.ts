import { isSliver, MISPLACED, type Wall } from '../../base/solids/layerFit';
import { dot, moveBy, type Point, pointAt, subtract } from '../../base/solids/points';
import { nextCorner, pairSides, triangleOf, writeNormal } from '../../base/solids/triangles';
import { normalsOf } from '../../base/solids/walls';

/** The least cosine between the normals of one flat face, whose corners a file may have rounded. */
const FLAT = 1 - 1e-4;
/** Of the thickness: so uneven may the layer of a flat face be. */
const LEVEL = 1e-2;
/** In millimetres: a triangle lower than this looks anywhere once a file has rounded its corners. */
const ROUNDED = 1e-2;
/** Of the thickness: so far beside an outline is asked what it winds round. */
const BESIDE_OUTLINE = 1e-2;
/** Of the thickness: where less of an outline is crossed, that comes from rounding. */
const CROSSED = 0.1;

/** Sides in a plane: the coordinates of their ends, four a side. */
class Outline {
  readonly #sides: Float64Array;
  /** The sides that reach into each of equally high bands. */
  readonly #bands: number[][];
  #lowest = Infinity;
  #bandHeight = 0;

  constructor(sides: Float64Array) {
    this.#sides = sides;
    let [highest, travel] = [-Infinity, 0];
    for (let at = 0; at < sides.length; at += 4) {
      this.#lowest = Math.min(this.#lowest, sides[at + 1]);
      highest = Math.max(highest, sides[at + 1]);
      travel += Math.abs(sides[at + 3] - sides[at + 1]);
    }
    // As high as the average side, which so lies in two of them.
    this.#bandHeight = (travel * 4) / sides.length || 1;
    this.#bands = Array.from({ length: this.#bandOf(highest) + 1 }, () => []);
    for (let at = 0; at < sides.length; at += 4) {
      const [from, to] = [this.#bandOf(sides[at + 1]), this.#bandOf(sides[at + 3])];
      for (let band = Math.min(from, to); band <= Math.max(from, to); band++) this.#bands[band].push(at);
    }
  }

  /**
   * How long the sides are beside which it does not wind once, or not at all: 0 where it crosses itself nowhere, and no
   * hole meets another.
   */
  measureCrossed(distance: number): number {
    const sides = this.#sides;
    let crossed = 0;
    for (let at = 0; at < sides.length; at += 4) {
      const [wayX, wayY] = [sides[at + 2] - sides[at], sides[at + 3] - sides[at + 1]];
      const length = Math.hypot(wayX, wayY);
      if (length === 0) continue;
      const [x, y] = [sides[at] + wayX / 2, sides[at + 1] + wayY / 2];
      const [besideX, besideY] = [(-wayY * distance) / length, (wayX * distance) / length];
      const isWound = [1, -1].every((side) => {
        const turns = this.#countTurns(x + besideX * side, y + besideY * side);
        return turns === 0 || turns === 1;
      });
      if (!isWound) crossed += length;
    }
    return crossed;
  }

  #bandOf(y: number): number {
    return Math.floor((y - this.#lowest) / this.#bandHeight);
  }

  #countTurns(x: number, y: number): number {
    const sides = this.#sides;
    let turns = 0;
    for (const at of this.#bands[this.#bandOf(y)] ?? []) {
      const [fromY, toY] = [sides[at + 1], sides[at + 3]];
      if (fromY <= y === toY <= y) continue;
      const crossing = sides[at] + ((y - fromY) / (toY - fromY)) * (sides[at + 2] - sides[at]);
      if (crossing > x) turns += toY > fromY ? 1 : -1;
    }
    return turns;
  }
}

/** Whether all corners of a triangle have gone as deep as they should, and no deeper. */
function isLevel({ positions, layer, triangles, thickness }: Wall, triangle: number, normal: Point): boolean {
  for (const vertex of triangles.subarray(triangle * 3, triangle * 3 + 3)) {
    const depth = dot(normal, subtract(pointAt(positions, vertex), pointAt(layer, vertex)));
    if (!(Math.abs(depth - thickness) < LEVEL * thickness)) return false;
  }
  return true;
}

/** The flat faces of a closed surface, and whether the layer still has them whole. */
class FlatFaces {
  readonly #wall: Wall;
  readonly #opposite: Int32Array;
  readonly #normals: Float64Array;
  /** By triangle: the first one of its face, counted from 1. */
  readonly #faces: Uint32Array;

  constructor(wall: Wall, opposite: Int32Array) {
    this.#wall = wall;
    this.#opposite = opposite;
    this.#normals = normalsOf(wall, opposite, ROUNDED);
    this.#faces = new Uint32Array(opposite.length / 3);
  }

  /** The triangles of the flat face round the seed; none when they were listed before. */
  take(seed: number): number[] {
    if (this.#faces[seed] > 0) return [];
    const own = pointAt(this.#normals, seed);
    const triangles = [seed];
    this.#faces[seed] = seed + 1;
    for (const triangle of triangles) {
      for (let side = triangle * 3; side < triangle * 3 + 3; side++) {
        const neighbour = triangleOf(this.#opposite[side]);
        if (this.#faces[neighbour] > 0 || dot(own, pointAt(this.#normals, neighbour)) < FLAT) continue;
        this.#faces[neighbour] = seed + 1;
        triangles.push(neighbour);
      }
    }
    return triangles;
  }

  /** Whether its vertices have all gone equally deep, as far as they should, and its outline is one still. */
  isWhole(triangles: readonly number[]): boolean {
    const own = pointAt(this.#normals, triangles[0]);
    if (!triangles.every((triangle) => isLevel(this.#wall, triangle, own))) return false;
    const face = this.#faces[triangles[0]];
    const border = triangles
      .flatMap((triangle) => [triangle * 3, triangle * 3 + 1, triangle * 3 + 2])
      .filter((side) => this.#faces[triangleOf(this.#opposite[side])] !== face);
    const { thickness } = this.#wall;
    return new Outline(this.#draw(border, own)).measureCrossed(BESIDE_OUTLINE * thickness) < CROSSED * thickness;
  }

  /** The sides as they run on the layer, seen from outside. */
  #draw(border: readonly number[], own: Point): Float64Array {
    const { layer, triangles: corners } = this.#wall;
    const upright = own.map(Math.abs).indexOf(Math.max(...own.map(Math.abs)));
    const axes = [(upright + 1) % 3, (upright + 2) % 3];
    if (own[upright] < 0) axes.reverse();
    return Float64Array.from(
      border
        .flatMap((side) => [side, nextCorner(side)])
        .flatMap((end) => axes.map((axis) => layer[corners[end] * 3 + axis])),
    );
  }
}

/**
 * Between the holes and studs of a flat face, triangles turn over on the layer where their corners pass each other. While
 * the outline is whole the face is, too: only its triangles lie otherwise. Whether that is all that is wrong with a layer.
 */
export function areFacesWhole(wall: Wall, fits: Uint8Array): boolean {
  const normal = new Float64Array(3);
  for (let triangle = 0; triangle < fits.length; triangle++) {
    if (fits[triangle] !== MISPLACED) continue;
    const doubleArea = writeNormal(wall, triangle, normal);
    if (isSliver(wall, triangle, doubleArea, ROUNDED)) continue;
    if (!isLevel(wall, triangle, moveBy([0, 0, 0], pointAt(normal, 0), 1 / doubleArea))) return false;
  }
  const opposite = pairSides(wall.triangles);
  if (!opposite) return false;
  const faces = new FlatFaces(wall, opposite);
  for (let seed = 0; seed < fits.length; seed++) {
    if (fits[seed] !== MISPLACED) continue;
    const triangles = faces.take(seed);
    if (triangles.length > 0 && !faces.isWhole(triangles)) return false;
  }
  return true;
}
