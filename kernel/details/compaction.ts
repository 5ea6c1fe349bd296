import type { Group } from '../geometry/contracts';
import { Renumbering } from '../mesh/parts/faceSubsets';
import type { MeshArrays } from './meshArrays';

/** Leaves out those of the given vertices that no face has, and closes all gaps in the numbering; the parts follow. */
export function compactMesh(arrays: MeshArrays, candidates: Iterable<number>, parts: Group): MeshArrays {
  const { vertices, vertexColors, faces } = arrays;
  const isUnused = new Uint8Array(vertices.length / 3);
  for (const vertex of candidates) isUnused[vertex] = 1;
  for (const vertex of faces) if (vertex >= 0) isUnused[vertex] = 0;
  const kept: number[] = [];
  const newIds = new Int32Array(vertices.length / 3);
  for (let vertex = 0; vertex < newIds.length; vertex++)
    if (isUnused[vertex] === 0) newIds[vertex] = kept.push(vertex) - 1;
  const pick = <Numbers extends Float64Array | Float32Array>(values: Numbers, picked: Numbers): Numbers => {
    for (const [at, vertex] of kept.entries()) {
      for (let axis = 0; axis < 3; axis++) picked[at * 3 + axis] = values[vertex * 3 + axis];
    }
    return picked;
  };
  const [polygons, groups] = [new Renumbering(), new Renumbering()];
  const tree = parts.clone();
  const facePolygonsAndGroups = arrays.facePolygonsAndGroups.map((id, at) => (at % 2 ? groups : polygons).of(id));
  tree.reindexFromMap(groups.map);
  tree.cleanUpTree();
  return {
    ...arrays,
    vertices: pick(vertices, new Float64Array(kept.length * 3)),
    vertexColors: vertexColors && pick(vertexColors, new Float32Array(kept.length * 3)),
    faces: faces.map((vertex) => (vertex < 0 ? vertex : newIds[vertex])),
    facePolygonsAndGroups,
    parts: tree.pack(),
  };
}
