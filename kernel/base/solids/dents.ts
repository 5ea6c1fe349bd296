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
/** A hull of gaps that turn further would bend back. */
const WIDEST_STRIP = (2 / 3) * Math.PI;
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

/** Between the walls of two flat faces, which end straight on both sides of a dent. */
interface Gap {
  side: number;
  faces: [number, number];
  ends: [number, number];
  middle: Point;
  angle: number;
  corners: Point[];
}

/** Nothing unless the solid has more than half of the space round the edge. */
function findGap(wall: DentedWall, side: number, isCorner: Uint8Array): Gap | undefined {
  const { positions, triangles, layer, outer, opposite, flats, depth, normalOf } = wall;
  const ends: Gap['ends'] = [triangles[side], triangles[nextCorner(side)]];
  const [from, to] = ends.map((vertex) => pointAt(positions, vertex));
  const [triangle, neighbour] = [side, opposite[side]].map(triangleOf);
  const [normal, other] = [triangle, neighbour].map(normalOf);
  const along = subtract(to, from);
  const beyond = moveBy([0, 0, 0], cross(along, normal), 1 / lengthOf(along));
  const sine = -dot(other, beyond);
  if (!(sine > HARDLY)) return undefined;
  const angle = Math.atan2(sine, dot(normal, other));
  const turns = listTurns(angle);
  const corners = ends.flatMap((vertex) => {
    const place = pointAt(positions, vertex);
    const edge = turns.map(([turn, distance]) => {
      const down = moveBy(place, normal, -Math.cos(turn) * distance * depth);
      return moveBy(down, beyond, Math.sin(turn) * distance * depth);
    });
    return [pointAt(outer, vertex), place, ...edge, ...(isCorner[vertex] ? [pointAt(layer, vertex)] : [])];
  });
  return { side, faces: [flats[triangle], flats[neighbour]], ends, middle: moveBy(from, along, 0.5), angle, corners };
}

function findGaps(wall: DentedWall, isCorner: Uint8Array): Gap[] {
  const { opposite, flats } = wall;
  return Array.from(opposite.keys()).flatMap((side) => {
    const [own, other] = [flats[triangleOf(side)], flats[triangleOf(opposite[side])]];
    // Between two faces the gap is met twice.
    if (own < 0 || own === other || (other >= 0 && opposite[side] < side)) return [];
    return findGap(wall, side, isCorner) ?? [];
  });
}

/** The faces between two gaps that have no further corner, as in a drilled hole. */
function findBands(gaps: readonly Gap[], flats: Int32Array): Map<number, Gap[]> {
  const faceToGaps = new Map<number, Gap[]>();
  for (const gap of gaps) {
    for (const face of gap.faces) {
      const known = faceToGaps.get(face);
      if (known) known.push(gap);
      else faceToGaps.set(face, [gap]);
    }
  }
  const sizes = new Uint32Array(flats.length);
  for (const face of flats) if (face >= 0) sizes[face]++;
  const isBand = ([face, around]: [number, Gap[]]) =>
    around.length === 2 && new Set(around.flatMap(({ ends }) => ends)).size === sizes[face] + 2;
  return new Map([...faceToGaps].filter(isBand));
}

/** Takes out gaps that follow each other round a smooth hollow, and the bands between them: one hull holds their walls. */
function takeStrip(first: Gap, left: Set<Gap>, bands: ReadonlyMap<number, Gap[]>, depth: number) {
  const strip = { gaps: [first], bands: [] as number[] };
  let [angle, length] = [first.angle, 0];
  left.delete(first);
  for (const beginning of first.faces) {
    let [gap, face] = [first, beginning];
    for (;;) {
      const next = bands.get(face)?.find((other) => other !== gap);
      if (!next || !left.has(next)) break;
      length += lengthOf(subtract(next.middle, gap.middle));
      angle += next.angle;
      // Before the faces the hull is filled, too, an eighth of this deep: no more than the thickness.
      if (angle > WIDEST_STRIP || length * angle > 8 * depth) break;
      left.delete(next);
      strip.gaps.push(next);
      strip.bands.push(face);
      [gap, face] = [next, next.faces[next.faces[0] === face ? 1 : 0]];
    }
  }
  return strip;
}

/** Where no point keeps the distance to all faces round a vertex, the wall is round. */
function* listBalls(wall: DentedWall, gaps: readonly Gap[], isCorner: Uint8Array): Generator<Hull> {
  const { positions, depth } = wall;
  const dents = new Uint32Array(positions.length / 3);
  for (const { side, ends } of gaps) {
    for (const end of ends) {
      dents[end]++;
      if (dents[end] !== 2 || isCorner[end] === 1) continue;
      const place = pointAt(positions, end);
      const points = directions.map((way) => moveBy(place, way, depth * (1 - MISS)));
      yield { source: triangleOf(side), points };
    }
  }
}

/** Fills the gaps between the walls of flat faces and their neighbours, and tells which of the faces need no other wall. */
export function fillDents(wall: DentedWall): { hulls: Hull[]; filled: Set<number> } {
  const isCorner = findCorners(wall);
  const gaps = findGaps(wall, isCorner);
  const bands = findBands(gaps, wall.flats);
  const hulls = [...listBalls(wall, gaps, isCorner)];
  const filled = new Set<number>();
  const left = new Set(gaps);
  for (const gap of left) {
    const strip = takeStrip(gap, left, bands, wall.depth);
    hulls.push({ source: triangleOf(gap.side), points: strip.gaps.flatMap(({ corners }) => corners) });
    for (const band of strip.bands) filled.add(band);
  }
  return { hulls, filled };
}
