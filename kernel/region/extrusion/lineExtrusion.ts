import { Vector3 } from 'three';
import { PointTable } from '../../base/weld';
import type { Geometry, ProfileGeometry } from '../../geometry/contracts';
import { NO_ID } from '../../geometry/layout';
import { cornersOfFace, endsOfEdge, readVertex } from '../../geometry/meshElements';
import { checkPointsOrientation } from '../../mesh/orientation';
import { type PathRecord, sortCoplanarPaths } from '../../profile/coplanarPaths';
import { findEdgePath, walkEdgePath } from '../../profile/edgePaths';
import { appendVertex, cellsPerUnit, ProfileBuilder, renumber } from '../../profile/profileBuilder';
import { createRawProfileGeometry } from '../../profile/rawProfile';
import { facesOfEdge, type LineIds, listLines } from '../elements';
import { traceEdges } from '../subsets';
import { mitreOf } from './directions';
import { MeshDraft, type MovingMesh } from './meshDraft';

export interface LineExtrusionOptions {
  isInset?: boolean;
  useSideExtrusion?: boolean;
  /** What the arrow shows. */
  normal?: Vector3;
}

/** A chain of straight edges, and the part of the sketch that it begins in. */
type LinePath = PathRecord & { group: number };

/** A sketch some of whose vertices slide with a distance. It is not drawn yet. */
export interface MovingSketch {
  readonly geometry: ProfileGeometry;
  moveTo(distance: number): void;
}

const UP = new Vector3(0, 1, 0);
const COPY_CELLS = 1000;

export function listPaths(raw: ProfileGeometry): LinePath[] {
  const isVisited = new Uint8Array(raw.getEdgeAmount());
  const paths: LinePath[] = [];
  for (const { _ID, _groupID } of raw.getEdges()) {
    if (isVisited[_ID]) continue;
    const edges = findEdgePath(raw, _ID);
    for (const edge of edges) isVisited[edge] = 1;
    const ids = walkEdgePath(raw, edges);
    paths.push({ ids, closed: ids.length === edges.length, group: _groupID });
  }
  return paths;
}

/** A copy of lines in which curves have become straight edges, as they are drawn. */
export function straightenLines(source: ProfileGeometry, ids: LineIds): ProfileGeometry {
  const copy = source.topologyClone();
  copy.drawGeometry();
  const picked = new Set(listLines(copy, ids));
  for (const vertex of copy.getVertices()) vertex._selected = false;
  for (const line of [...copy.getEdges(), ...copy.getSplines(), ...copy.getArcs()]) line._selected = picked.has(line);
  return createRawProfileGeometry(copy, true);
}

/** The normal of a plane, on the side of the arrow. */
export function faceArrow(normal: Vector3, arrow: Vector3 | undefined): Vector3 {
  const unit = (normal.lengthSq() > 0 ? normal : UP).clone().normalize();
  return arrow && unit.dot(arrow) < 0 ? unit.negate() : unit;
}

/** For each vertex of the path the way of its copy: out of its plane, or within it. */
function directPath(path: PathRecord, raw: ProfileGeometry, options: LineExtrusionOptions): Vector3[] {
  const points = path.ids.map((id) => readVertex(raw, id));
  const normal = faceArrow(sortCoplanarPaths([path], raw)[0].plane._normal, options.normal);
  if (!options.isInset && !options.useSideExtrusion) return points.map(() => normal);
  const sign = checkPointsOrientation(points, normal) === !!options.useSideExtrusion ? 1 : -1;
  const sides = points.map((from, at) =>
    points[(at + 1) % points.length].clone().sub(from).cross(normal).setLength(sign),
  );
  if (!path.closed) sides[sides.length - 1] = sides[sides.length - 2];
  return sides.map((side, at) => mitreOf(sides[at - 1] ?? (path.closed ? sides[sides.length - 1] : side), side));
}

/** The sketch with a copy of each picked path, joined to it vertex by vertex. Picked curves become edges. */
export function extrudeSketchLines(source: ProfileGeometry, ids: LineIds, options: LineExtrusionOptions): MovingSketch {
  const raw = straightenLines(source, ids);
  const geometry = source.topologyClone();
  const picked = new Set(listLines(geometry, ids));
  geometry.setSplines(renumber(geometry.getSplines().filter((spline) => !picked.has(spline))));
  geometry.setArcs(renumber(geometry.getArcs().filter((arc) => !picked.has(arc))));
  for (const edge of geometry.getEdges()) edge.selectOnToolFinalization = false;
  const builder = new ProfileBuilder(cellsPerUnit(100), geometry);
  const ways = new PointTable();
  const copies = new Map<string, { id: number; start: Vector3; way: Vector3 }>();
  const copyOf = (vertex: number, way: Vector3) => {
    const [x, y, z] = way.toArray().map(cellsPerUnit(COPY_CELLS));
    const key = `${vertex};${ways.add(x, y, z)}`;
    const start = readVertex(geometry, vertex);
    const copy = copies.get(key) ?? { id: appendVertex(geometry.getVertices(), start), start, way };
    copies.set(key, copy);
    return copy.id;
  };
  for (const path of listPaths(raw)) {
    const bases = path.ids.map((id) => builder.weld(raw.getVertices()[id]));
    const tops = directPath(path, raw, options).map((way, at) => copyOf(bases[at], way));
    for (const [at, base] of bases.entries()) {
      builder.join(base, tops[at], path.group);
      const next = (at + 1) % bases.length;
      if (next === 0 && !path.closed) continue;
      builder.join(base, bases[next], path.group);
      const known = geometry.getEdgeAmount();
      builder.join(tops[at], tops[next], path.group);
      for (const edge of geometry.getEdges().slice(known)) edge.selectOnToolFinalization = true;
    }
  }
  const moveTo = (distance: number) => {
    for (const { id, start, way } of copies.values())
      geometry.getVertices()[id].copy(start).addScaledVector(way, distance);
  };
  return { geometry, moveTo };
}

/** The way that each vertex of the edges takes, by its id in the solid. */
function directMeshEdges(source: Geometry, edgeIds: readonly number[], options: LineExtrusionOptions) {
  const tracedToVertex = [...new Set(edgeIds.flatMap((edge) => endsOfEdge(source, edge)))];
  const { isInset, useSideExtrusion, normal } = options;
  if (!isInset && !useSideExtrusion && normal?.lengthSq()) return new Map(tracedToVertex.map((id) => [id, normal]));
  const traced = traceEdges(source, edgeIds);
  traced.computeVertexRings();
  return new Map(
    listPaths(traced).flatMap((path) =>
      directPath(path, traced, options).map((way, at) => [tracedToVertex[path.ids[at]], way] as const),
    ),
  );
}

/** A quad on each edge, wound like the edge's face; `rim` names the ends of the new outer edges. */
export function extrudeMeshEdges(
  source: Geometry,
  edgeIds: readonly number[],
  options: LineExtrusionOptions,
): MovingMesh & { rim: number[][] } {
  const draft = new MeshDraft(source);
  for (let face = 0; face < source.getFaceAmount(); face++) draft.keepFace(face);
  const copies = new Map<number, number>();
  for (const [vertex, way] of directMeshEdges(source, edgeIds, options))
    copies.set(vertex, draft.copyVertex(vertex, way));
  const rim = edgeIds.map((edge) => {
    const face = facesOfEdge(source, edge).find((id) => id !== NO_ID) ?? 0;
    const corners = cornersOfFace(source, face);
    const ends = endsOfEdge(source, edge);
    const [from, to] = corners[(corners.indexOf(ends[0]) + 1) % corners.length] === ends[1] ? ends : ends.reverse();
    const outer = [from, to].map((vertex) => copies.get(vertex) ?? vertex);
    draft.addMovingFace([to, from, ...outer], draft.newPolygon(), face);
    return outer;
  });
  const moving = draft.finish();
  return { ...moving, rim: rim.map((ends) => ends.map((vertex) => moving.draftToVertex[vertex])) };
}
