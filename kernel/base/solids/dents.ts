import { Matrix3, Vector3 } from 'three';
import type { Hull } from './booleanEngine';
import { UNEVEN } from './layerFit';
import { cross, dot, lengthOf, moveBy, type Point, pointAt, subtract } from './points';
import { nextCorner, type Triangles, triangleOf } from './triangles';

/** The sine of an angle between faces that are as good as flat. */
const HARDLY = 1e-9;
/** The determinant of their normals' squares, for faces that are as good as round one axis. */
const HARDLY_APART = 1e-6;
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

interface DentedWall extends Triangles {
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

/** The way to where the walls of faces meet that look there; none where they don't, or only far away. */
function findCorner(normals: readonly Point[], depth: number): Point | undefined {
  const squares = [0, 1, 2].map((row) =>
    [0, 1, 2].map((column) => normals.reduce((sum, normal) => sum + normal[row] * normal[column], 0) / normals.length),
  );
  const [[xx, xy, xz], [, yy, yz], [, , zz]] = squares;
  const matrix = new Matrix3(xx, xy, xz, xy, yy, yz, xz, yz, zz);
  if (matrix.determinant() < HARDLY_APART) return undefined;
  const way = new Vector3();
  for (const normal of normals) way.addScaledVector(new Vector3(...normal), -depth / normals.length);
  const { x, y, z } = way.applyMatrix3(matrix.invert());
  const isNear = normals.some((normal) => -dot([x, y, z], normal) < depth * (1 - UNEVEN));
  return isNear || way.length() > FURTHEST_CORNER * depth * (1 + MISS) ? undefined : [x, y, z];
}

/** By vertex of the flat faces: where the walls round it meet. */
function findCorners({ positions, triangles, flats, depth, normalOf }: DentedWall): Map<number, Point> {
  const vertexToNormals = new Map<number, Point[]>();
  for (const [side, vertex] of triangles.entries()) if (flats[triangleOf(side)] >= 0) vertexToNormals.set(vertex, []);
  for (const [side, vertex] of triangles.entries()) vertexToNormals.get(vertex)?.push(normalOf(triangleOf(side)));
  const corners = new Map<number, Point>();
  for (const [vertex, normals] of vertexToNormals) {
    const way = findCorner(normals, depth);
    if (way) corners.set(vertex, moveBy(pointAt(positions, vertex), way, 1));
  }
  return corners;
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
function findGap(wall: DentedWall, side: number, vertexToCorner: ReadonlyMap<number, Point>): Gap | undefined {
  const { positions, triangles, outer, opposite, flats, depth, normalOf } = wall;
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
    const corner = vertexToCorner.get(vertex);
    return [pointAt(outer, vertex), place, ...edge, ...(corner ? [corner] : [])];
  });
  return { side, faces: [flats[triangle], flats[neighbour]], ends, middle: moveBy(from, along, 0.5), angle, corners };
}

function findGaps(wall: DentedWall, corners: ReadonlyMap<number, Point>): Gap[] {
  const { opposite, flats } = wall;
  return Array.from(opposite.keys()).flatMap((side) => {
    const [own, other] = [flats[triangleOf(side)], flats[triangleOf(opposite[side])]];
    // Between two faces the gap is met twice.
    if (own < 0 || own === other || (other >= 0 && opposite[side] < side)) return [];
    return findGap(wall, side, corners) ?? [];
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

/** Where the gaps between several faces end and no point keeps the distance to all of them, the wall is round. */
function listBalls(
  { positions, depth }: DentedWall,
  gaps: readonly Gap[],
  corners: ReadonlyMap<number, Point>,
): Hull[] {
  const vertexToFaces = new Map<number, readonly number[]>();
  const round = new Map<number, Hull>();
  for (const { side, ends, faces } of gaps) {
    for (const end of ends) {
      const known = vertexToFaces.get(end) ?? faces;
      vertexToFaces.set(end, known);
      if (corners.has(end) || round.has(end) || faces.every((face) => known.includes(face))) continue;
      const place = pointAt(positions, end);
      const points = directions.map((way) => moveBy(place, way, depth * (1 - MISS)));
      round.set(end, { source: triangleOf(side), points });
    }
  }
  return [...round.values()];
}

/** Fills the gaps between the walls of flat faces and their neighbours, and tells which of the faces need no other wall. */
export function fillDents(wall: DentedWall): { hulls: Hull[]; filled: Set<number> } {
  const corners = findCorners(wall);
  const gaps = findGaps(wall, corners);
  const bands = findBands(gaps, wall.flats);
  const hulls = listBalls(wall, gaps, corners);
  const filled = new Set<number>();
  const left = new Set(gaps);
  for (const gap of left) {
    const strip = takeStrip(gap, left, bands, wall.depth);
    hulls.push({ source: triangleOf(gap.side), points: strip.gaps.flatMap(({ corners }) => corners) });
    for (const band of strip.bands) filled.add(band);
  }
  return { hulls, filled };
}
