import type { Hull } from './booleanEngine';
import { UNEVEN, type Wall } from './layerFit';
import { cross, dot, lengthOf, moveBy, type Point, pointAt, subtract } from './points';
import { nextCorner, triangleOf } from './triangles';

/** The sine of an angle between faces that are as good as flat. */
const HARDLY = 1e-9;
/** In thicknesses: round a sharper edge no wall reaches further. */
const FURTHEST_CORNER = 2;
/** Between faces that turn further, that corner is cut off. */
const WIDEST_CORNER = 2 * Math.acos(1 / FURTHEST_CORNER);
/** Of the thickness: rounding errors stay below. */
const MISS = 1e-4;
const DIRECTIONS = 160;
const GOLDEN_ANGLE = Math.PI * (3 - Math.sqrt(5));

interface DentedWall extends Wall {
  /** The thickness of walls that end straight. */
  depth: number;
  /** The vertices, a little outside of the solid. */
  outer: Float64Array;
  opposite: Int32Array;
  /** By triangle: the flat face that gets a wall of its own; below 0 where none does. */
  flats: Int32Array;
  normalOf(triangle: number): Point;
}

/** Spread evenly. */
const directions = Array.from({ length: DIRECTIONS }, (_, at): Point => {
  const height = 1 - (2 * at + 1) / DIRECTIONS;
  const radius = Math.sqrt(1 - height * height);
  return [radius * Math.cos(at * GOLDEN_ANGLE), radius * Math.sin(at * GOLDEN_ANGLE), height];
});

/** The vertices whose place on the layer is the corner between their walls. */
function findCorners({ positions, triangles, layer, depth, normalOf }: DentedWall): Uint8Array {
  const isCorner = new Uint8Array(positions.length / 3).fill(1);
  for (const [side, vertex] of triangles.entries()) {
    const way = subtract(pointAt(layer, vertex), pointAt(positions, vertex));
    const isFar = lengthOf(way) > FURTHEST_CORNER * depth * (1 + MISS);
    if (isFar || -dot(way, normalOf(triangleOf(side))) < depth * (1 - UNEVEN)) isCorner[vertex] = 0;
  }
  return isCorner;
}

/** From the end of one wall to that of the next, which is turned by the angle round the edge between: all keep their distance. */
function listTurns(angle: number): [turn: number, distance: number][] {
  const corners = Math.ceil(angle / WIDEST_CORNER);
  const half = angle / corners / 2;
  const between = Array.from({ length: corners }, (_, at): [number, number] => [
    (2 * at + 1) * half,
    1 / Math.cos(half),
  ]);
  return [[0, 1], ...between, [angle, 1]];
}

/** The corners of the gap between the walls of two faces; none unless the solid has more than half of the space round their edge. */
function listGap(wall: DentedWall, side: number, isCorner: Uint8Array): Point[] {
  const { positions, triangles, layer, outer, opposite, depth, normalOf } = wall;
  const ends = [triangles[side], triangles[nextCorner(side)]];
  const [from, to] = ends.map((vertex) => pointAt(positions, vertex));
  const [normal, other] = [side, opposite[side]].map((at) => normalOf(triangleOf(at)));
  const along = subtract(to, from);
  const beyond = moveBy([0, 0, 0], cross(along, normal), 1 / lengthOf(along));
  const sine = -dot(other, beyond);
  if (!(sine > HARDLY)) return [];
  const turns = listTurns(Math.atan2(sine, dot(normal, other)));
  return ends.flatMap((vertex) => {
    const place = pointAt(positions, vertex);
    const edge = turns.map(([turn, distance]) => {
      const down = moveBy(place, normal, -Math.cos(turn) * distance * depth);
      return moveBy(down, beyond, Math.sin(turn) * distance * depth);
    });
    return [pointAt(outer, vertex), place, ...edge, ...(isCorner[vertex] ? [pointAt(layer, vertex)] : [])];
  });
}

/** Fills the gaps between the walls of flat faces and their neighbours, which end straight on both sides of a dent. */
export function fillDents(wall: DentedWall): Hull[] {
  const { positions, triangles, opposite, flats, depth } = wall;
  const isCorner = findCorners(wall);
  const dents = new Uint32Array(positions.length / 3);
  const hulls: Hull[] = [];
  for (const [side, vertex] of triangles.entries()) {
    const [source, neighbour] = [triangleOf(side), triangleOf(opposite[side])];
    if (flats[source] < 0 || flats[source] === flats[neighbour]) continue;
    if (flats[neighbour] >= 0 && neighbour < source) continue;
    const points = listGap(wall, side, isCorner);
    if (points.length === 0) continue;
    hulls.push({ source, points });
    for (const end of [vertex, triangles[nextCorner(side)]]) {
      dents[end]++;
      // Where no point keeps the distance to all faces, the wall is round.
      if (dents[end] !== 2 || isCorner[end]) continue;
      const place = pointAt(positions, end);
      hulls.push({ source, points: directions.map((way) => moveBy(place, way, depth * (1 - MISS))) });
    }
  }
  return hulls;
}
