import { Box3, Line3, Matrix4, type Object3D, Vector3 } from 'three';
import { pickTreeOf } from '../base/pickTree';
import type { Geometry, ProfileGeometry } from '../geometry/contracts';
import { faceOfTriangle } from '../geometry/drawn/faceHits';
import { isSceneObject } from '../gizmos/snapping/hoverSnap';
import type { SnapKind } from './contracts';

/** How far the pointer may be from what it snaps to, in millimetres while the camera is far away. */
const REACH = 7;
const VERTEX_REACH = 3;
/** Shares of the length of the edge. */
const POINT_SHARE = 0.2;
const EDGE_SHARE = 0.4;
const MIDDLE_EXPONENT = 0.25;
/** Shares of the reach within which meshes are searched, one after the other. */
const WIDENING = [1 / 64, 1 / 16, 1 / 4, 1];
const ENOUGH_EDGES = 200;

const toLocal = new Matrix4();
const box = new Box3();
const line = new Line3();
const middle = new Vector3();
const foot = new Vector3();

/** Keeps the best that the point could be drawn to, while the edges near it pass by. */
class SnapSearch {
  readonly found = { kind: 'none' as SnapKind, point: new Vector3() };
  #nearestPoint = Number.POSITIVE_INFINITY;
  #nearestEdge = Number.POSITIVE_INFINITY;
  #nearestVertex = Number.POSITIVE_INFINITY;
  readonly #onEdge = new Vector3();
  readonly #vertex = new Vector3();

  constructor(
    private readonly point: Vector3,
    private readonly scale: number,
  ) {}

  meet(edge: Line3, hasMiddle: boolean): void {
    const { start, end } = edge;
    const length = start.distanceTo(end);
    if (length === 0) return;
    this.#meetPoint(start, length * POINT_SHARE * this.scale);
    this.#meetPoint(end, length * POINT_SHARE * this.scale);
    if (hasMiddle) {
      this.#meetPoint(middle.lerpVectors(start, end, 0.5), length * POINT_SHARE * this.scale ** MIDDLE_EXPONENT);
    }
    edge.closestPointToPoint(this.point, false, foot);
    const distance = foot.distanceTo(this.point);
    const reach = Math.min(REACH * this.scale, length * EDGE_SHARE * this.scale);
    if (distance < this.#nearestEdge && distance < reach) {
      this.#nearestEdge = distance;
      this.#onEdge.copy(foot);
    }
  }

  meetVertex(vertex: Vector3): void {
    const distance = vertex.distanceTo(this.point);
    if (distance >= this.#nearestVertex || distance >= VERTEX_REACH * this.scale) return;
    this.#nearestVertex = distance;
    this.#vertex.copy(vertex);
  }

  /** Nothing farther away can take its place. */
  get hasPoint(): boolean {
    return this.#nearestPoint < Number.POSITIVE_INFINITY;
  }

  finish(): { kind: SnapKind; point: Vector3 } {
    const { found } = this;
    if (this.hasPoint) found.kind = 'vertex';
    else if (this.#nearestEdge < Number.POSITIVE_INFINITY) Object.assign(found, { kind: 'edge', point: this.#onEdge });
    else if (this.#nearestVertex < Number.POSITIVE_INFINITY)
      Object.assign(found, { kind: 'vertex', point: this.#vertex });
    return found;
  }

  #meetPoint(candidate: Vector3, reach: number): void {
    const distance = candidate.distanceTo(this.point);
    if (distance >= this.#nearestPoint || distance >= Math.min(REACH * this.scale, reach)) return;
    this.#nearestPoint = distance;
    this.found.point.copy(candidate);
  }
}

/** Passes the edges and corners of the faces near the point; edges that aren't drawn only have corners. Answers how many. */
function searchMesh(search: SnapSearch, geometry: Geometry, matrix: Matrix4, near: Box3): number {
  const [vertices, edges, isInner] = [geometry.getVertices(), geometry.getEdges(), geometry.getEdgeInnerFlags()];
  const [startCount, edgeIds] = [geometry.getFaceEdgeStartCount(), geometry.getFaceEdgeIds()];
  const seen = new Set<number>();
  pickTreeOf(geometry).shapecast({
    intersectsBounds: (bounds) => bounds.intersectsBox(near),
    intersectsTriangle(triangle, index) {
      if (!near.intersectsTriangle(triangle)) return false;
      const face = faceOfTriangle(geometry, index);
      for (let at = startCount[face * 2]; at < startCount[face * 2] + startCount[face * 2 + 1]; at++) {
        seen.add(edgeIds[at]);
      }
      return false;
    },
  });
  for (const id of seen) {
    line.start.fromArray(vertices, edges[id * 6] * 3);
    line.end.fromArray(vertices, edges[id * 6 + 1] * 3);
    line.applyMatrix4(matrix);
    if (isInner[id] !== 1) search.meet(line, true);
    search.meetVertex(line.start);
    search.meetVertex(line.end);
  }
  return seen.size;
}

function searchProfile(search: SnapSearch, geometry: ProfileGeometry, matrix: Matrix4, near: Box3): void {
  const [vertices, positions] = [geometry.getVertices(), geometry.getPositions()];
  const isNear = () => near.intersectsBox(box.setFromPoints([line.start, line.end]));
  for (const { a, b } of geometry.getEdges()) {
    line.set(vertices[a], vertices[b]);
    if (isNear()) search.meet(line.applyMatrix4(matrix), true);
  }
  for (const slot of geometry.getArcs().flatMap(({ _bufferIndexes }) => _bufferIndexes)) {
    line.start.fromArray(positions, slot * 6);
    line.end.fromArray(positions, slot * 6 + 3);
    if (isNear()) search.meet(line.applyMatrix4(matrix), false);
  }
  for (const vertex of vertices) {
    if (near.containsPoint(vertex)) search.meetVertex(middle.copy(vertex).applyMatrix4(matrix));
  }
}

/**
 * What the point of the scene would snap to on the object: a corner, the middle of an edge, an edge. `scale` shrinks the
 * reach; at 0 nothing is near.
 */
export function findTopologySnap(object: Object3D, point: Vector3, scale: number): { kind: SnapKind; point: Vector3 } {
  const search = new SnapSearch(point, scale);
  if (scale <= 0 || !isSceneObject(object)) return search.finish();
  const { geometry, matrixWorld } = object;
  toLocal.copy(matrixWorld).invert();
  const findBox = (share: number) =>
    new Box3().setFromCenterAndSize(point, foot.setScalar(2 * REACH * scale * share)).applyMatrix4(toLocal);
  if (!geometry.isMesh()) searchProfile(search, geometry, matrixWorld, findBox(1));
  else {
    for (const share of WIDENING) {
      const seen = searchMesh(search, geometry, matrixWorld, findBox(share));
      // In a fine mesh what is near is short, and the rest too far away for its length.
      if (search.hasPoint || seen > ENOUGH_EDGES) break;
    }
  }
  return search.finish();
}
