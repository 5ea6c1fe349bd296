import { Vector3 } from 'three';
import { sidesOfLoops } from '../../kernel/base/delaunay';
import type * as contracts from '../../kernel/geometry/contracts';
import { ProfileArc, ProfileEdge, ProfileSpline, ProfileVertex } from '../../kernel/geometry/sketch/profileElements';
import { ProfileGeometry } from '../../kernel/geometry/sketch/profileGeometry';

export type Point = [x: number, y: number, z: number];

/** A drawn sketch of these points and the elements between them. */
export function makeProfile(
  points: Point[],
  edges: [number, number][],
  splines: number[][] = [],
  arcs: number[][] = [],
): ProfileGeometry {
  const geometry = new ProfileGeometry();
  geometry.setVertices(points.map((point, id) => Object.assign(new ProfileVertex(...point), { _ID: id })));
  geometry.setEdges(edges.map(([a, b], id) => Object.assign(new ProfileEdge(a, b), { _ID: id })));
  geometry.setSplines(splines.map((vertexIds, id) => Object.assign(new ProfileSpline(), { _ID: id, vertexIds })));
  geometry.setArcs(arcs.map((vertexIds, id) => Object.assign(new ProfileArc(), { _ID: id, vertexIds })));
  geometry.drawGeometry();
  geometry.computeVertexRings();
  return geometry;
}

/** How long all arcs are together, as they are drawn. */
export function lengthOfArcs(profile: contracts.ProfileGeometry): number {
  const pointAt = (at: number) => new Vector3().fromArray(profile.getPositions(), at);
  const segments = profile.getArcs().flatMap(({ _bufferIndexes }) => _bufferIndexes);
  return segments.reduce((sum, at) => sum + pointAt(at * 6).distanceTo(pointAt(at * 6 + 3)), 0);
}

/** The edges of a ring through so many vertices. */
export const ring = (count: number): [number, number][] =>
  Array.from({ length: count }, (_, at) => [at, (at + 1) % count]);

/** Corners of a horizontal square. */
export const square = (size: number, x = 0, y = 0): Point[] => [
  [x, y, 0],
  [x + size, y, 0],
  [x + size, y, size],
  [x, y, size],
];

/** The edges of several rings whose vertices follow one another. */
export const rings = (...counts: number[]): [number, number][] =>
  sidesOfLoops(counts.map((length) => ({ length }))).map(([a, b]) => [a, b]);

/** A level grid of so many cells along each side, 10 wide. */
export function makeGridProfile(cells: number): ProfileGeometry {
  const side = cells + 1;
  const points = Array.from(
    { length: side * side },
    (_, at): Point => [(at % side) * 10, 0, Math.floor(at / side) * 10],
  );
  const edges: [number, number][] = [];
  for (const at of points.keys()) {
    if (at % side < cells) edges.push([at, at + 1]);
    if (at + side < points.length) edges.push([at, at + side]);
  }
  return makeProfile(points, edges);
}
