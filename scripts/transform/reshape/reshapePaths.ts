import { Matrix3, type Matrix4, Vector3 } from 'three';
import { makeAxesExact } from '../../../kernel/drawing/drawingPlane';
import type { Geometry, ProfileGeometry as ProfileContract } from '../../../kernel/geometry/contracts';
import { IntersectionPlane } from '../../../kernel/geometry/intersectionPlane';
import { endsOfEdge, readVertex } from '../../../kernel/geometry/meshElements';
import { ProfileGeometry } from '../../../kernel/geometry/sketch/profileGeometry';
import { checkPointsOrientation } from '../../../kernel/mesh/orientation';
import { findEdgePath, walkEdgePath } from '../../../kernel/profile/edgePaths';
import { findRegionBorder, type PickedRegion } from '../../../kernel/profile/edgeStructure';
import { centroidOf, fitPlaneThrough } from '../../../kernel/profile/planes/planeFrames';
import { appendEdge, appendVertex, UsedVertices } from '../../../kernel/profile/profileBuilder';

export type AnyGeometry = Geometry | ProfileContract;
export type PathKind = 'closed' | 'open' | 'unresolved';

/** A chain of picked edges. */
export interface ReshapePath {
  /** Counted within its kind. */
  readonly id: number;
  /** False for a chain that ends where lines branch. */
  readonly isClear: boolean;
  readonly name: string;
  /** Vertices of the object, counter-clockwise in the coordinates of the plane; a closed path lists each once. */
  readonly indices: number[];
  readonly closed: boolean;
  selection: boolean;
  /** The plane of the path in the object's own coordinates. */
  readonly plane: IntersectionPlane;
}

type Ends = [a: number, b: number];

/** An edge that follows the view this closely shows as a point. */
const END_ON = 0.99;
const [from, to] = [new Vector3(), new Vector3()];

export const kindOf = ({ closed, isClear }: Pick<ReshapePath, 'closed' | 'isClear'>): PathKind =>
  isClear ? (closed ? 'closed' : 'open') : 'unresolved';

function listPickedEdges(geometry: AnyGeometry, region: PickedRegion): Ends[] {
  if (geometry.isMesh()) return findRegionBorder(geometry, region).map((edge) => endsOfEdge(geometry, edge));
  const [vertices, edges] = [geometry.getVertices(), geometry.getEdges()];
  const betweenPicked = Array.from(region._selectedVertexIds)
    .flatMap((vertex) => vertices[vertex].edgeIds)
    .filter((id) => vertices[edges[id].a]._selected && vertices[edges[id].b]._selected);
  const ids = Uint32Array.from(new Set([...betweenPicked, ...Array.from(region._selectedEdgeIds)])).sort();
  return Array.from(ids, (id) => [edges[id].a, edges[id].b]);
}

function listCurveChords(geometry: AnyGeometry, region: PickedRegion): Ends[] {
  if (geometry.isMesh()) return [];
  const splines = Array.from(region._selectedSplineIds, (id) => geometry.getSplines()[id]);
  const arcs = Array.from(region._selectedArcIds, (id) => geometry.getArcs()[id]);
  return [...splines, ...arcs].flatMap(({ vertexIds }) =>
    vertexIds.slice(1).map((id, at): Ends => [vertexIds[at], id]),
  );
}

/** The picked lines as plain edges; each vertex names the one that it copies in `_referenceID`. */
export function buildPathsProfile(geometry: AnyGeometry, region: PickedRegion, view: Vector3): ProfileContract {
  const shows = ([a, b]: Ends) =>
    Math.abs(
      readVertex(geometry, a, from)
        .sub(readVertex(geometry, b, to))
        .normalize()
        .dot(view),
    ) <= END_ON;
  const profile: ProfileContract = new ProfileGeometry();
  const used = new UsedVertices();
  for (const [a, b] of [...listPickedEdges(geometry, region).filter(shows), ...listCurveChords(geometry, region)]) {
    if (a !== b) appendEdge(profile.getEdges(), used.use(a), used.use(b));
  }
  const vertices = profile.getVertices();
  for (const source of used.newToOld)
    vertices[appendVertex(vertices, readVertex(geometry, source, from))]._referenceID = source;
  profile.drawGeometry();
  profile.computeVertexRings();
  return profile;
}

/** The chains of such a profile; each of its edges learns the place of its chain in `_referenceID`. */
export function splitIntoPaths(profile: ProfileContract): ReshapePath[] {
  const [vertices, edges] = [profile.getVertices(), profile.getEdges()];
  const counters = { closed: 0, open: 0, unresolved: 0 };
  const paths: ReshapePath[] = [];
  for (const edge of edges) {
    if (edge._referenceID >= 0) continue;
    const chain = findEdgePath(profile, edge._ID);
    for (const id of chain) edges[id]._referenceID = paths.length;
    const walked = walkEdgePath(profile, chain).map((vertex) => vertices[vertex]);
    const isClear = [walked[0], walked[walked.length - 1]].every(({ edgeIds }) => edgeIds.length <= 2);
    const closed = isClear && walked.length === chain.length;
    const kind = kindOf({ closed, isClear });
    const id = counters[kind]++;
    const indices = walked.map(({ _referenceID }) => _referenceID);
    paths.push({
      id,
      isClear,
      name: `${kind}Path_${id}`,
      indices,
      closed,
      selection: false,
      plane: new IntersectionPlane(false),
    });
  }
  return paths;
}

/** Lays the path's plane through its middle: across the view, or without one where it fits best. */
export function planPath({ indices, plane }: ReshapePath, geometry: AnyGeometry, view?: Vector3): void {
  const points = indices.map((vertex) => readVertex(geometry, vertex));
  const middle = centroidOf(points);
  if (view) plane.setFromPointAndNormal(middle, view);
  else fitPlaneThrough(plane, middle, points);
  makeAxesExact(plane);
  if (checkPointsOrientation(points, plane._normal)) indices.reverse();
}

/** Follows a change of the object's coordinates; the path runs in its plane as it did. */
export function carryPlane({ plane }: ReshapePath, oldToNew: Matrix4): void {
  const normal = plane._normal.clone().applyNormalMatrix(new Matrix3().getNormalMatrix(oldToNew));
  if (oldToNew.determinant() < 0) normal.negate();
  makeAxesExact(plane.setFromPointAndNormal(plane._center.applyMatrix4(oldToNew), normal));
}
