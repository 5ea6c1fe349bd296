import { DEFAULT_COLOR } from '../base/constants';
import { runInSlices } from '../base/slices';
import { extractFromVerticesAndFaces } from '../geometry/drawn/renderBuffers';
import { Geometry } from '../geometry/geometry';
import type { IndexedShape } from '../geometry/instanced/indexedShape';
import { findAdjacentFaces } from './faceAdjacency';

const SLICE = 2500;
const FLATNESS = 0.001;

/** Neighbours that lie in one plane get one number. */
async function joinFlatFaces(geometry: Geometry): Promise<void> {
  const polygonsAndGroups = new Uint32Array(geometry.getFaceAmount() * 2);
  const isPlaced = new Uint8Array(geometry.getFaceAmount());
  let polygon = 0;
  await runInSlices(isPlaced.length, SLICE, (from, to) => {
    for (let first = from; first < to; first++) {
      if (isPlaced[first] === 1) continue;
      for (const face of findAdjacentFaces(geometry, first, FLATNESS, isPlaced)) {
        isPlaced[face] = 1;
        polygonsAndGroups[face * 2] = polygon;
      }
      polygon++;
    }
  });
  geometry.setFacePolygonsAndGroups(polygonsAndGroups);
}

/** An ordinary mesh geometry of a shape, without an object for every vertex and face on the way. */
export async function makeShapeGeometry(shape: IndexedShape): Promise<Geometry> {
  const geometry = new Geometry();
  const vertices = new Float64Array(shape.vertices.length * 3);
  for (const [id, vertex] of shape.vertices.entries()) vertex.toArray(vertices, id * 3);
  const faces = new Int32Array(shape.faces.length * 4);
  const normals = new Float64Array(shape.faces.length * 3);
  for (const [id, { a, b, c, normal }] of shape.faces.entries()) {
    faces.set([a, b, c, -1], id * 4);
    normal.toArray(normals, id * 3);
  }
  geometry.setVertices(vertices);
  geometry.setFaces(faces);
  geometry.allocateArrays();
  geometry.initFaceRings();
  geometry.setFaceNormals(normals);
  await joinFlatFaces(geometry);
  await extractFromVerticesAndFaces(geometry);
  geometry.computeFaceNormals();
  geometry.initColorAttribs(geometry.groups.map(() => DEFAULT_COLOR));
  return geometry;
}
