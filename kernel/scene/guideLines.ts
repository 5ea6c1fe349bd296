import { Box3, type Matrix4, Ray, Vector3 } from 'three';
import type { SceneObject } from '../geometry/contracts';
import { readVertex } from '../geometry/meshElements';

/** Line segments with one colour per end point. */
interface ColoredSegments {
  positions: number[];
  colors: number[];
}

const PARALLEL = 0.00001;
const RED = [1, 0, 0];
const GREEN = [0, 1, 0];
const BLUE = [0, 0, 1];
const BLACK = [0, 0, 0];

const direction = new Vector3();
const continuation = new Vector3();
const exit = new Vector3();
const workspace = new Box3();
const ray = new Ray();

/** Along which of +X, -X, +Y, -Y, +Z, -Z the unit vector runs; -1 when along none. */
function axisOf(unit: Vector3): number {
  const components = unit.toArray();
  const axis = components.findIndex((component) => Math.abs(component) > 1 - PARALLEL);
  return axis < 0 ? -1 : 2 * axis + (components[axis] < 0 ? 1 : 0);
}

const keyOf = (unit: Vector3) =>
  unit
    .toArray()
    .map((component) => Math.round(component * 1000) || 0)
    .join(';');

const vertexOf = ({ geometry }: SceneObject, vertex: number, matrix: Matrix4): Vector3 =>
  readVertex(geometry, vertex).applyMatrix4(matrix);

/** The other ends of the edges at a vertex, in ring order. */
function neighboursOf({ geometry }: SceneObject, vertex: number): number[] {
  if (!geometry.isMesh()) {
    const edges = geometry.getEdges();
    return geometry.getVertices()[vertex].edgeIds.map((id) => (edges[id].a === vertex ? edges[id].b : edges[id].a));
  }
  if (!geometry.getVertexEdgeStartCount()) geometry.computeVertexEdgeRings(true);
  const rings = geometry.getVertexEdgeStartCount();
  const ids = geometry.getVertexEdgeIds();
  if (!rings || !ids) return [];
  const edges = geometry.getEdges();
  const start = rings[vertex * 2];
  return Array.from(ids.subarray(start, start + rings[vertex * 2 + 1]), (id) => {
    const a = edges[id * 6];
    return a === vertex ? edges[id * 6 + 1] : a;
  });
}

/** Where a ray from inside the workspace leaves it. */
function leaveWorkspace(origin: Vector3, along: Vector3): Vector3 | undefined {
  // From outside, looking back, the first hit is the far wall.
  const reach = workspace.getSize(exit).length() + workspace.distanceToPoint(origin);
  ray.direction.copy(along).negate();
  ray.origin.copy(origin).addScaledVector(along, 2 * reach);
  const hit = ray.intersectBox(workspace, exit);
  return hit && hit.sub(origin).dot(along) > 0 ? hit.add(origin) : undefined;
}

/**
 * Lines from a point, or from a vertex of an object, to the walls of the workspace: along the axes where no edge
 * runs already, and on beyond the vertex where one does.
 */
export function findGuideLines(
  object: SceneObject | undefined,
  previous: Vector3 | undefined,
  point: Vector3,
  vertex: number,
  gridSize: number,
): ColoredSegments {
  const half = gridSize / 2;
  workspace.min.set(-half, 0, -half);
  workspace.max.set(half, gridSize, half);
  const free = [true, true, true, true, true, true];
  const taken = new Set<string>();
  const segments: ColoredSegments = { positions: [], colors: [] };
  const atVertex = object && vertex >= 0 ? object : undefined;
  const anchor = atVertex ? vertexOf(atVertex, vertex, atVertex.matrix) : point;
  const addSegment = (end: readonly number[], color: readonly number[]) => {
    segments.positions.push(anchor.x, anchor.y, anchor.z, ...end);
    segments.colors.push(...color, ...color);
  };
  const occupy = (other: Vector3) => {
    direction.subVectors(other, anchor).normalize();
    const axis = axisOf(direction);
    if (axis >= 0) free[axis] = false;
    taken.add(keyOf(direction));
  };

  if (previous) occupy(previous);
  if (atVertex) {
    for (const neighbour of neighboursOf(atVertex, vertex)) {
      const end = vertexOf(atVertex, neighbour, atVertex.matrix);
      occupy(end);
      continuation.subVectors(anchor, end).normalize();
      if (axisOf(continuation) >= 0 || taken.has(keyOf(continuation))) continue;
      addSegment((leaveWorkspace(anchor, continuation) ?? end).toArray(), BLACK);
    }
  }
  const { x, y, z } = anchor;
  const ends = [
    [half, y, z],
    [-half, y, z],
    [x, gridSize, z],
    [x, 0, z],
    [x, y, half],
    [x, y, -half],
  ];
  for (const [axis, end] of ends.entries()) {
    if (free[axis]) addSegment(end, [RED, GREEN, BLUE][axis >> 1]);
  }
  return segments;
}
