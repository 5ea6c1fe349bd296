import { GrowingNumbers } from '../growingNumbers';
import type { Hull } from './booleanEngine';
import { fillDents } from './dents';
import { FITS, isSliver, type JudgedWall } from './layerFit';
import { dot, moveBy, type Point, pointAt } from './points';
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
/** The least cosine between the normals of a flat one. */
const FLAT = 1 - 1e-6;
/** In millimetres: flat pieces end so far before the layer, whose faces are then seen where both are flush. */
const HAIR = 1e-5;
const NO_PIECE = -1;
const UNFIT = -2;

/** What fills a wall together. Solids lie side by side in one mesh, and none passes through itself. */
interface WallPieces {
  /** These end on the layer. */
  solids: TracedTriangles;
  /** These have their full depth, whatever the layer does. */
  flats: TracedTriangles;
  hulls: Hull[];
  /** Of flats and hulls. */
  amount: number;
}

const sidesOf = (triangle: number) => [triangle * 3, triangle * 3 + 1, triangle * 3 + 2];

/** Of length 1. A sliver has that of the neighbour behind its longest side. */
export function normalsOf(mesh: Triangles, opposite: Int32Array, sliverHeight?: number): Float64Array {
  const { positions, triangles } = mesh;
  const normals = new Float64Array(triangles.length);
  const slivers: number[] = [];
  for (let triangle = 0; triangle < normals.length / 3; triangle++) {
    const normal = normals.subarray(triangle * 3, triangle * 3 + 3);
    const doubleArea = writeNormal(mesh, triangle, normal);
    if (isSliver(mesh, triangle, doubleArea, sliverHeight)) slivers.push(triangle);
    for (let axis = 0; axis < 3; axis++) normal[axis] /= doubleArea || 1;
  }
  const lengthOf = (side: number) => squaredDistance(positions, triangles[side], triangles[nextCorner(side)]);
  for (const sliver of slivers) {
    const [longest] = sidesOf(sliver).sort((one, other) => lengthOf(other) - lengthOf(one));
    normals.set(pointAt(normals, triangleOf(opposite[longest])), sliver * 3);
  }
  return normals;
}

class WallCutter {
  readonly #wall: JudgedWall;
  readonly #opposite: Int32Array;
  readonly #normals: Float64Array;
  readonly #outer: Float64Array;

  constructor(wall: JudgedWall, opposite: Int32Array) {
    const { positions, layer } = wall;
    this.#wall = wall;
    this.#opposite = opposite;
    this.#normals = normalsOf(wall, opposite);
    this.#outer = positions.map((place, at) => place - (layer[at] - place) * OVERHANG);
  }

  cut(): WallPieces {
    const { positions, triangles, thickness } = this.#wall;
    const depth = thickness - HAIR;
    const pieces = this.#findPieces();
    const flats = this.#findFlats(pieces);
    const normalOf = (triangle: number) =>
      pointAt(this.#normals, flats[triangle] === NO_PIECE ? triangle : flats[triangle]);
    const atDepth = (corner: number) =>
      moveBy(pointAt(positions, triangles[corner]), normalOf(triangleOf(corner)), -depth);
    const { hulls, filled } = fillDents({
      ...this.#wall,
      depth,
      outer: this.#outer,
      opposite: this.#opposite,
      flats,
      normalOf,
    });
    const unfilled = flats.map((piece) => (filled.has(piece) ? NO_PIECE : piece));
    return {
      solids: this.#cutSolids(pieces, (corner) => pointAt(this.#wall.layer, triangles[corner])),
      flats: this.#cutSolids(unfilled, atDepth),
      hulls,
      amount: hulls.length + unfilled.filter((piece, triangle) => piece === triangle).length,
    };
  }

  /** By triangle: neighbours that look about the same way. */
  #findPieces(): Int32Array {
    const pieces = new Int32Array(this.#opposite.length / 3).fill(NO_PIECE);
    for (let triangle = 0; triangle < pieces.length; triangle++)
      if (this.#wall.fits[triangle] !== FITS) pieces[triangle] = UNFIT;
    for (let triangle = 0; triangle < pieces.length; triangle++) this.#growPiece(pieces, triangle, ONE_SIDE);
    return pieces;
  }

  /** Around a triangle that doesn't fit the walls end too early: there every flat face gets a piece of its own. */
  #findFlats(pieces: Int32Array): Int32Array {
    const { positions, triangles } = this.#wall;
    const isTight = new Uint8Array(positions.length / 3);
    for (let side = 0; side < triangles.length; side++)
      if (pieces[triangleOf(side)] === UNFIT) isTight[triangles[side]] = 1;
    const flats = new Int32Array(pieces.length).fill(NO_PIECE);
    for (let side = 0; side < triangles.length; side++)
      if (isTight[triangles[side]]) this.#growPiece(flats, triangleOf(side), FLAT);
    return flats;
  }

  #growPiece(pieces: Int32Array, seed: number, leastCosine: number): void {
    if (pieces[seed] !== NO_PIECE) return;
    const normal = pointAt(this.#normals, seed);
    const queue = [seed];
    pieces[seed] = seed;
    for (const triangle of queue) {
      for (const side of sidesOf(triangle)) {
        const neighbour = triangleOf(this.#opposite[side]);
        if (pieces[neighbour] !== NO_PIECE || dot(normal, pointAt(this.#normals, neighbour)) < leastCosine) continue;
        pieces[neighbour] = seed;
        queue.push(neighbour);
      }
    }
  }

  #cutSolids(pieces: Int32Array, endOf: (corner: number) => Point): TracedTriangles {
    const { triangles } = this.#wall;
    const isBorder = (side: number) => pieces[triangleOf(side)] !== pieces[triangleOf(this.#opposite[side])];
    const { fanOf, amount } = this.#numberFans(isBorder);
    // Each fan has a vertex outside of the solid, followed by the one where its wall ends.
    const positions = new Float64Array(amount * 6);
    const corners = new GrowingNumbers(new Uint32Array(triangles.length));
    const sources = new GrowingNumbers(new Uint32Array(triangles.length / 3));
    const add = (source: number, ...triangle: number[]) => {
      for (const corner of triangle) corners.push(corner);
      sources.push(source);
    };
    for (let triangle = 0; triangle < pieces.length; triangle++) {
      if (pieces[triangle] < 0) continue;
      for (const corner of sidesOf(triangle)) {
        positions.set(pointAt(this.#outer, triangles[corner]), fanOf[corner] * 6);
        positions.set(endOf(corner), fanOf[corner] * 6 + 3);
      }
      const [a, b, c] = sidesOf(triangle).map((side) => fanOf[side] * 2);
      add(triangle, a, b, c);
      add(triangle, a + 1, c + 1, b + 1);
      for (const side of sidesOf(triangle).filter(isBorder)) {
        const [from, to] = [fanOf[side] * 2, fanOf[nextCorner(side)] * 2];
        // Both neighbours cut the wall between them along one diagonal.
        const isForward = triangles[side] < triangles[nextCorner(side)];
        add(triangle, to, from, isForward ? from + 1 : to + 1);
        add(triangle, isForward ? to : from, from + 1, to + 1);
      }
    }
    return { positions, triangles: corners.finish(), sources: sources.finish() };
  }

  /** Numbers the fans of triangles round the vertices, which end where a piece ends. */
  #numberFans(isBorder: (side: number) => boolean): { fanOf: Int32Array; amount: number } {
    const fanOf = new Int32Array(this.#opposite.length).fill(-1);
    let amount = 0;
    for (let first = 0; first < fanOf.length; first++) {
      if (fanOf[first] >= 0) continue;
      let corner = first;
      while (!isBorder(corner)) {
        corner = nextCorner(this.#opposite[corner]);
        if (corner === first) break;
      }
      while (fanOf[corner] < 0) {
        fanOf[corner] = amount;
        if (!isBorder(previousCorner(corner))) corner = this.#opposite[previousCorner(corner)];
      }
      amount++;
    }
    return { fanOf, amount };
  }
}

export function cutWall(wall: JudgedWall): WallPieces {
  const opposite = pairSides(wall.triangles);
  if (!opposite) throw new Error('The surface is not closed, or has edges with more than two faces.');
  return new WallCutter(wall, opposite).cut();
}
