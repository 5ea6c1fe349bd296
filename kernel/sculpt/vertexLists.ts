import { Vector3 } from 'three';
import type { Geometry, Ids } from '../geometry/contracts';
import { isPerVertex } from '../geometry/tables/vertexData';
import { SculptUtils } from './sculptUtils';

/** The place of the mask among a vertex's three material channels: 1 is free, 0 frozen. */
export const MASK = 2;

const point = new Vector3();

/** Colours and material channels, which every mesh has while it is sculpted. */
export function paintOf({ _vertexData }: Geometry): { colors: Float32Array; materials: Float32Array } {
  const { _vertexColors: colors, _materials: materials } = _vertexData;
  if (!colors || !materials) throw new Error('The mesh has not been prepared for sculpting.');
  return { colors, materials };
}

/** By the vertices' neighbours: refining keeps those up to date, but not the table of edges. */
export function countEdges(geometry: Geometry): number {
  const { _vertRingVert: rings, _vrvStartCount: spans } = geometry._vertexData;
  let ends = 0;
  for (let vertex = 0; vertex < geometry.getVertexAmount(); vertex++) {
    ends += isPerVertex(rings) ? rings[vertex].length : spans[vertex * 2 + 1];
  }
  return Math.round(ends / 2);
}

export function keepVertices(vertices: Ids, isKept: (vertex: number) => boolean): Uint32Array {
  const kept = new Uint32Array(SculptUtils.getMemory(vertices.length * 4), 0, vertices.length);
  let amount = 0;
  for (let index = 0; index < vertices.length; index++) if (isKept(vertices[index])) kept[amount++] = vertices[index];
  return kept.slice(0, amount);
}

export function keepInsideSphere(geometry: Geometry, vertices: Ids, center: Vector3, radius2: number): Uint32Array {
  const positions = geometry.getVertices();
  return keepVertices(vertices, (vertex) => point.fromArray(positions, vertex * 3).distanceToSquared(center) < radius2);
}

/** The three numbers of each listed vertex, in the order of the list. */
export function gatherTriples(values: ArrayLike<number>, vertices: Ids): Float64Array {
  const triples = new Float64Array(vertices.length * 3);
  for (let index = 0; index < vertices.length; index++) {
    for (let part = 0; part < 3; part++) triples[index * 3 + part] = values[vertices[index] * 3 + part];
  }
  return triples;
}

/** Writes gathered numbers back to their vertices. */
export function scatterTriples(triples: ArrayLike<number>, vertices: Ids, values: Float64Array | Float32Array): void {
  for (let index = 0; index < vertices.length; index++) {
    for (let part = 0; part < 3; part++) values[vertices[index] * 3 + part] = triples[index * 3 + part];
  }
}

/** After vertices have moved: normals, boxes, what is drawn and the octree follow, for their faces only. */
export function refreshAround(geometry: Geometry, vertices: Ids): void {
  const faces = geometry._faceData.getFacesFromVertices(vertices);
  if (faces.length > 0) geometry._sculptingExtension.updateGeometry(faces, vertices);
}

/** After colours or the mask have changed. */
export function redrawAround(geometry: Geometry, vertices: Ids): void {
  const faces = geometry._faceData.getFacesFromVertices(vertices);
  if (faces.length > 0) geometry.updateRenderingBuffers(faces);
}

/** What was pulled out of the old bounds would be culled. */
export function renewBounds(geometry: Geometry): void {
  geometry.computeBoundingBox();
  geometry.computeBoundingSphere();
}
