import { Vector3 } from 'three';
import type { Geometry, Ids } from '../geometry/contracts';
import { isPerVertex } from '../geometry/tables/vertexData';
import { SculptUtils } from './sculptUtils';
import { MASK, paintOf } from './vertexLists';

const sum = new Vector3();
const neighbour = new Vector3();
const position = new Vector3();
const step = new Vector3();
const normal = new Vector3();

/** Adds up the neighbours of a vertex, or those on the border, and answers their number. */
function sumNeighbours({ _vertexData: data }: Geometry, vertex: number, borderOnly: boolean): number {
  const rings = data._vertRingVert;
  const ring = isPerVertex(rings) ? rings[vertex] : rings;
  const first = isPerVertex(rings) ? 0 : data._vrvStartCount[vertex * 2];
  const end = isPerVertex(rings) ? ring.length : first + data._vrvStartCount[vertex * 2 + 1];
  let count = 0;
  sum.set(0, 0, 0);
  for (let at = first; at < end; at++) {
    if (borderOnly && data._vertOnEdge[ring[at]] === 0) continue;
    sum.add(neighbour.fromArray(data._vertices, ring[at] * 3));
    count++;
  }
  return count;
}

/** Writes for each listed vertex the mean of its neighbours; a border follows the border, and a lone vertex stays. */
export function laplacianSmooth(geometry: Geometry, vertices: Ids, targets: Float64Array): void {
  for (let index = 0; index < vertices.length; index++) {
    const vertex = vertices[index];
    let count = geometry._vertexData._vertOnEdge[vertex] === 1 ? sumNeighbours(geometry, vertex, true) : 0;
    if (count < 2) count = sumNeighbours(geometry, vertex, false);
    if (count > 0) sum.divideScalar(count);
    else sum.fromArray(geometry.getVertices(), vertex * 3);
    sum.toArray(targets, index * 3);
  }
}

function relax(geometry: Geometry, vertices: Ids, intensity: number, restrict?: (vertex: number) => void): void {
  const targets = new Float64Array(SculptUtils.getMemory(vertices.length * 24), 0, vertices.length * 3);
  const positions = geometry.getVertices();
  const { materials } = paintOf(geometry);
  laplacianSmooth(geometry, vertices, targets);
  for (let index = 0; index < vertices.length; index++) {
    const at = vertices[index] * 3;
    step.fromArray(targets, index * 3).sub(position.fromArray(positions, at));
    restrict?.(vertices[index]);
    position.addScaledVector(step, intensity * materials[at + MASK]).toArray(positions, at);
  }
}

/** Moves the vertices that share of the way to the mean of their neighbours. */
export function smooth(geometry: Geometry, vertices: Ids, intensity: number): void {
  relax(geometry, vertices, intensity);
}

/** The same along the surface only: it evens out the faces and keeps the shape. */
export function smoothTangent(geometry: Geometry, vertices: Ids, intensity: number): void {
  relax(geometry, vertices, intensity, (vertex) => {
    const length2 = normal.fromArray(geometry.getVertexNormals(), vertex * 3).lengthSq();
    if (length2 > 0) step.addScaledVector(normal, -normal.dot(step) / length2);
    else step.set(0, 0, 0);
  });
}
