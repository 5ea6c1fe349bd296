import { Line3, Matrix4, Vector3 } from 'three';
import type { Mesh } from '../geometry/contracts';
import { NO_ID, NUMBERS_PER_EDGE } from '../geometry/layout';
import { endsOfEdge, placeInScene } from '../geometry/meshElements';

interface FeatureSnap {
  feature: 'vertex' | 'middle' | 'line' | 'none';
  /** -1 for every other feature. */
  vertexId: number;
}

interface NearestFeatures {
  /** The edge whose end or middle is nearest, and where on it: 0, 1, or a half. */
  pointEdge: number;
  along: number;
  lineEdge: number;
}

/** Shares of the length of each edge. */
const POINT_REACH = 0.1;
const LINE_REACH = 0.2;
/** Of the squared length of an axis. */
const SAME_SCALE = 1e-9;

const line = new Line3();
const x = new Vector3();
const y = new Vector3();
const z = new Vector3();
const toLocal = new Matrix4();

/** Lengths keep their proportions. */
function isEvenlyScaled(matrix: Matrix4): boolean {
  matrix.extractBasis(x, y, z);
  const size = x.lengthSq();
  const differences = [y.lengthSq() - size, z.lengthSq() - size, x.dot(y), y.dot(z), z.dot(x)];
  return differences.every((difference) => Math.abs(difference) <= size * SAME_SCALE);
}

/** All of the vertices and the point in a frame whose proportions are those of the scene. */
function placeTogether(mesh: Mesh, point: Vector3): { vertices: Float64Array; local: Vector3 } {
  const vertices = mesh.geometry.getVertices();
  if (isEvenlyScaled(mesh.matrix)) {
    return { vertices, local: point.clone().applyMatrix4(toLocal.copy(mesh.matrix).invert()) };
  }
  const placed = new Float64Array(mesh.geometry.getVertexAmount() * 3);
  for (let at = 0; at < placed.length; at += 3) x.fromArray(vertices, at).applyMatrix4(mesh.matrix).toArray(placed, at);
  return { vertices: placed, local: point };
}

/** One pass over all edges, since the lines go on beyond their edges: a tree would find others. */
function findNearestFeatures(
  edges: ArrayLike<number>,
  edgeAmount: number,
  vertices: Float64Array,
  { x: px, y: py, z: pz }: Vector3,
): NearestFeatures {
  const found: NearestFeatures = { pointEdge: NO_ID, along: 0, lineEdge: NO_ID };
  let leastPoint = Number.POSITIVE_INFINITY;
  let leastLine = Number.POSITIVE_INFINITY;
  for (let edge = 0; edge < edgeAmount; edge++) {
    const a = edges[edge * NUMBERS_PER_EDGE] * 3;
    const b = edges[edge * NUMBERS_PER_EDGE + 1] * 3;
    const ax = px - vertices[a];
    const ay = py - vertices[a + 1];
    const az = pz - vertices[a + 2];
    const wx = vertices[b] - vertices[a];
    const wy = vertices[b + 1] - vertices[a + 1];
    const wz = vertices[b + 2] - vertices[a + 2];
    const size = wx * wx + wy * wy + wz * wz;
    const cx = ay * wz - az * wy;
    const cy = az * wx - ax * wz;
    const cz = ax * wy - ay * wx;
    // The squared distance to the line, times the squared length.
    const across = cx * cx + cy * cy + cz * cz;
    if (!(across < LINE_REACH * LINE_REACH * size * size)) continue;
    if (across < leastLine * size) {
      leastLine = across / size;
      found.lineEdge = edge;
    }
    const reach = Math.min(leastPoint, POINT_REACH * POINT_REACH * size);
    const start = ax * ax + ay * ay + az * az;
    const end = (ax - wx) ** 2 + (ay - wy) ** 2 + (az - wz) ** 2;
    const middle = (ax - wx / 2) ** 2 + (ay - wy / 2) ** 2 + (az - wz / 2) ** 2;
    const least = Math.min(start, end, middle);
    if (least >= reach) continue;
    leastPoint = least;
    found.pointEdge = edge;
    found.along = least === start ? 0 : least === end ? 1 : 0.5;
  }
  return found;
}

/**
 * Moves a point on a solid to the nearest corner or middle of an edge within a tenth of the edge's length, else onto
 * the line of the nearest edge within a fifth.
 */
export function snapToMeshFeature(mesh: Mesh, point: Vector3): FeatureSnap {
  const { geometry } = mesh;
  const { vertices, local } = placeTogether(mesh, point);
  const { pointEdge, along, lineEdge } = findNearestFeatures(
    geometry.getEdges(),
    vertices.length > 0 ? geometry.getEdgeAmount() : 0,
    vertices,
    local,
  );
  const edge = pointEdge === NO_ID ? lineEdge : pointEdge;
  if (edge === NO_ID) return { feature: 'none', vertexId: NO_ID };
  const ends = endsOfEdge(geometry, edge);
  placeInScene(mesh, ends[0], line.start);
  placeInScene(mesh, ends[1], line.end);
  if (pointEdge === NO_ID) {
    point.copy(line.closestPointToPoint(point, false, x));
    return { feature: 'line', vertexId: NO_ID };
  }
  line.at(along, point);
  return along === 0.5 ? { feature: 'middle', vertexId: NO_ID } : { feature: 'vertex', vertexId: ends[along] };
}
