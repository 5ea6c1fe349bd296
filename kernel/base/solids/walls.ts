import { GrowingNumbers } from '../growingNumbers';
import type { Hull } from './booleanEngine';
import {
  nextCorner,
  pairSides,
  previousCorner,
  squaredDistance,
  type TracedTriangles,
  type Triangles,
  triangleOf,
  writeNormal,
} from './triangles';

/** Of a vertex's way: so far a wall reaches out of its solid, to be cut out without a skin. */
const OVERHANG = 1e-3;
/** The least cosine between the normals of one piece: what bends further may pass through itself. */
const ONE_SIDE = 0.5;
/** In thicknesses: round a sharper edge no wall reaches further. */
const FURTHEST_CORNER = 2;
/** In millimetres: a neighbour that rises so far over a triangle makes a dent with it. */
const RISE = 1e-6;
/** In millimetres: hulls end so far before the solids, whose faces are then seen where both are flush. */
const HAIR = 1e-5;
/** In millimetres: a triangle lower than this looks anywhere. */
const SLIVER = 1e-4;
const NO_PIECE = -1;
/** In place of a piece: the triangle arrives turned, where the solid has no room for two walls. */
const FOLDED = -2;

/** A closed surface, and where its vertices are on a layer at that distance inside: the space between is its wall. */
export interface Wall extends Triangles {
  layer: Float64Array;
  thickness: number;
}

/** What fills a wall together. The solids lie side by side in one mesh, and none passes through itself. */
interface WallPieces {
  solids: TracedTriangles;
  hulls: Hull[];
}

type Point = Hull['points'][number];

const sidesOf = (triangle: number) => [triangle * 3, triangle * 3 + 1, triangle * 3 + 2];

const pointAt = (places: Float64Array, vertex: number): Point => [
  places[vertex * 3],
  places[vertex * 3 + 1],
  places[vertex * 3 + 2],
];

const subtract = ([x, y, z]: Point, [fromX, fromY, fromZ]: Point): Point => [x - fromX, y - fromY, z - fromZ];
const dot = ([x, y, z]: Point, [otherX, otherY, otherZ]: Point) => x * otherX + y * otherY + z * otherZ;
const moveBy = ([x, y, z]: Point, way: Point, share: number): Point => [
  x + way[0] * share,
  y + way[1] * share,
  z + way[2] * share,
];

/** Of length 1, and 0 for slivers. */
function normalsOf(mesh: Triangles): Float64Array {
  const { positions, triangles } = mesh;
  const normals = new Float64Array(triangles.length);
  for (let triangle = 0; triangle < normals.length / 3; triangle++) {
    const normal = normals.subarray(triangle * 3, triangle * 3 + 3);
    const doubleArea = writeNormal(mesh, triangle, normal);
    const squares = sidesOf(triangle).map((side) =>
      squaredDistance(positions, triangles[side], triangles[nextCorner(side)]),
    );
    const isSliver = doubleArea <= SLIVER * Math.sqrt(Math.max(...squares));
    for (let axis = 0; axis < 3; axis++) normal[axis] = isSliver ? 0 : normal[axis] / doubleArea;
  }
  return normals;
}

class WallCutter {
  readonly #wall: Wall;
  readonly #opposite: Int32Array;
  readonly #normals: Float64Array;
  /** By triangle: neighbours that look about the same way. */
  readonly #pieces: Int32Array;
  readonly #outer: Float64Array;

  constructor(wall: Wall, opposite: Int32Array) {
    const { positions, layer } = wall;
    this.#wall = wall;
    this.#opposite = opposite;
    this.#normals = normalsOf(wall);
    this.#pieces = new Int32Array(wall.triangles.length / 3).fill(NO_PIECE);
    this.#outer = positions.map((place, at) => place - (layer[at] - place) * OVERHANG);
    this.#findFolded();
    for (let triangle = 0; triangle < this.#pieces.length; triangle++)
      if (this.#pieces[triangle] === NO_PIECE) this.#growPiece(triangle);
  }

  /** Where two walls have no room, those of the triangles around end too early, and each gets its full depth. */
  listHulls(): Hull[] {
    const { positions, triangles } = this.#wall;
    const isTight = new Uint8Array(positions.length / 3);
    for (let side = 0; side < triangles.length; side++)
      if (this.#pieces[triangleOf(side)] === FOLDED) isTight[triangles[side]] = 1;
    const isInDent = this.#findDents();
    const hulls: Hull[] = [];
    for (let triangle = 0; triangle < this.#pieces.length; triangle++) {
      if (!sidesOf(triangle).some((side) => isTight[triangles[side]])) continue;
      const normal = pointAt(this.#normals, triangle);
      const isSliver = dot(normal, normal) === 0;
      const points = sidesOf(triangle).flatMap((side) => {
        const vertex = triangles[side];
        const place = pointAt(positions, vertex);
        const deep = moveBy(place, normal, HAIR - this.#wall.thickness);
        const ends = [pointAt(this.#outer, vertex), deep];
        return isSliver || isInDent[vertex] ? [...ends, this.#cornerOf(vertex)] : ends;
      });
      hulls.push({ source: triangle, points });
    }
    return hulls;
  }

  cutSolids(): TracedTriangles {
    const { triangles, layer } = this.#wall;
    const { fanOf, amount } = this.#numberFans();
    // Each fan has a vertex outside of the solid, followed by one on the layer.
    const positions = new Float64Array(amount * 6);
    for (let corner = 0; corner < triangles.length; corner++) {
      positions.set(pointAt(this.#outer, triangles[corner]), fanOf[corner] * 6);
      positions.set(pointAt(layer, triangles[corner]), fanOf[corner] * 6 + 3);
    }
    const corners = new GrowingNumbers(new Uint32Array(triangles.length * 3));
    const sources = new GrowingNumbers(new Uint32Array(triangles.length));
    const add = (source: number, ...triangle: number[]) => {
      for (const corner of triangle) corners.push(corner);
      sources.push(source);
    };
    for (let triangle = 0; triangle < this.#pieces.length; triangle++) {
      if (this.#pieces[triangle] === FOLDED) continue;
      const [a, b, c] = sidesOf(triangle).map((side) => fanOf[side] * 2);
      add(triangle, a, b, c);
      add(triangle, a + 1, c + 1, b + 1);
      for (const side of sidesOf(triangle).filter(this.#isBorder)) {
        const [from, to] = [fanOf[side] * 2, fanOf[nextCorner(side)] * 2];
        // Both neighbours cut the wall between them along one diagonal.
        const isForward = triangles[side] < triangles[nextCorner(side)];
        add(triangle, to, from, isForward ? from + 1 : to + 1);
        add(triangle, isForward ? to : from, from + 1, to + 1);
      }
    }
    return { positions, triangles: corners.finish(), sources: sources.finish() };
  }

  readonly #isBorder = (side: number) =>
    this.#pieces[triangleOf(side)] !== this.#pieces[triangleOf(this.#opposite[side])];

  #findFolded(): void {
    const { positions, triangles, layer } = this.#wall;
    const layerNormals = normalsOf({ positions: layer, triangles });
    const wayOf = (places: Float64Array, side: number) =>
      subtract(pointAt(places, triangles[nextCorner(side)]), pointAt(places, triangles[side]));
    const isTurned = (side: number) => dot(wayOf(positions, side), wayOf(layer, side)) <= 0;
    for (let triangle = 0; triangle < this.#pieces.length; triangle++) {
      const agreement = dot(pointAt(this.#normals, triangle), pointAt(layerNormals, triangle));
      if (agreement < ONE_SIDE || sidesOf(triangle).some(isTurned)) this.#pieces[triangle] = FOLDED;
    }
  }

  #growPiece(seed: number): void {
    const normal = pointAt(this.#normals, seed);
    const queue = [seed];
    this.#pieces[seed] = seed;
    for (const triangle of queue) {
      for (const side of sidesOf(triangle)) {
        const neighbour = triangleOf(this.#opposite[side]);
        if (this.#pieces[neighbour] !== NO_PIECE || dot(normal, pointAt(this.#normals, neighbour)) < ONE_SIDE) continue;
        this.#pieces[neighbour] = seed;
        queue.push(neighbour);
      }
    }
  }

  /** The vertices at edges where the solid has more than half of the space around. */
  #findDents(): Uint8Array {
    const { positions, triangles } = this.#wall;
    const isInDent = new Uint8Array(positions.length / 3);
    for (let side = 0; side < triangles.length; side++) {
      const [from, to] = [triangles[side], triangles[nextCorner(side)]];
      const across = pointAt(positions, triangles[previousCorner(this.#opposite[side])]);
      const rise = dot(subtract(across, pointAt(positions, from)), pointAt(this.#normals, triangleOf(side)));
      if (rise > RISE) isInDent[from] = isInDent[to] = 1;
    }
    return isInDent;
  }

  /** Where the walls round a dent meet. */
  #cornerOf(vertex: number): Point {
    const place = pointAt(this.#wall.positions, vertex);
    const way = subtract(pointAt(this.#wall.layer, vertex), place);
    const length = Math.sqrt(dot(way, way));
    return moveBy(place, way, Math.min(1, (FURTHEST_CORNER * this.#wall.thickness) / length || 0));
  }

  /** Numbers the fans of triangles round the vertices, which end where a piece ends. */
  #numberFans(): { fanOf: Int32Array; amount: number } {
    const fanOf = new Int32Array(this.#opposite.length).fill(-1);
    let amount = 0;
    for (let first = 0; first < fanOf.length; first++) {
      if (fanOf[first] >= 0) continue;
      let corner = first;
      while (!this.#isBorder(corner)) {
        corner = nextCorner(this.#opposite[corner]);
        if (corner === first) break;
      }
      while (fanOf[corner] < 0) {
        fanOf[corner] = amount;
        if (!this.#isBorder(previousCorner(corner))) corner = this.#opposite[previousCorner(corner)];
      }
      amount++;
    }
    return { fanOf, amount };
  }
}

export function cutWall(wall: Wall): WallPieces {
  const opposite = pairSides(wall.triangles);
  if (!opposite) throw new Error('The surface is not closed, or has edges with more than two faces.');
  const cutter = new WallCutter(wall, opposite);
  return { solids: cutter.cutSolids(), hulls: cutter.listHulls() };
}
