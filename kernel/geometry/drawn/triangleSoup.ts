/*
 * Turns loose triangles, from a three BufferGeometry or from the geometry's own drawn arrays, into
 * values per drawn corner and, where asked, into shared vertices, faces and polygons.
 * convertFromBufferGeometry copies in one go and leaves the topology alone. weldForeignTriangles
 * reads the source in slices and passes the result to makeTopology, which
 * mergeVerticesAndPopulateFaces feeds with what the geometry draws already. makeTopology changes
 * the geometry only once the weld pass has answered, and then without a pause. Edges are not made
 * here, so the topology stays marked as incomplete.
 */
import type { BufferAttribute, BufferGeometry, InterleavedBufferAttribute } from 'three';
import { hooks } from '../../base/hooks';
import { runPass } from '../../base/slices';
import type { Geometry } from '../contracts';
import { runMeshPass } from '../passes/passes';
import { RenderAttribute } from './renderAttribute';

const SLICE = 10_000;
const READERS = ['getX', 'getY', 'getZ'] as const;

type Attribute = BufferAttribute | InterleavedBufferAttribute;

/** Brings the values of every corner into drawing order, whether the source shares its corners or not. */
function startExpanding(attribute: Attribute, index: BufferAttribute | null, itemSize: 2 | 3) {
  const corners = index?.count ?? attribute.count;
  // Corners that fill no whole triangle are cut off: 11 corners leave 9, which makes 27 numbers
  // for positions or 18 for UVs.
  const expanded = new Float32Array((corners - (corners % 3)) * itemSize);
  // Plain values can be read straight from the array. Interleaved, normalized or differently sized
  // ones go through the getters, which apply offset, stride and scale.
  const isPlain = !('data' in attribute) && !attribute.normalized && attribute.itemSize === itemSize;
  const fill = (first: number, end: number) => {
    // Without an index a corner has the same place in source and target, so a whole range is
    // copied at once.
    if (isPlain && !index) {
      expanded.set(attribute.array.subarray(first * itemSize, end * itemSize), first * itemSize);
      return;
    }
    for (let corner = first; corner < end; corner++) {
      // The index only decides where to read; the target place is that of the drawn corner, so a
      // shared corner is written once for each triangle that uses it.
      const from = index ? index.array[corner] : corner;
      for (let part = 0; part < itemSize; part++) {
        const value = isPlain ? attribute.array[from * itemSize + part] : attribute[READERS[part]](from);
        expanded[corner * itemSize + part] = value;
      }
    }
  };
  return { expanded, corners: expanded.length / itemSize, fill };
}

function expand(...source: Parameters<typeof startExpanding>): Float32Array {
  const { expanded, corners, fill } = startExpanding(...source);
  fill(0, corners);
  return expanded;
}

/** Answers the source's own array where that is in drawing order already: it is only read. */
async function expandInSlices(...source: Parameters<typeof startExpanding>): Promise<Float32Array> {
  const [attribute, index, itemSize] = source;
  const isInOrder = !index && !('data' in attribute) && attribute.itemSize === itemSize && attribute.count % 3 === 0;
  // Values in order but of another array type still have to be expanded, because the result must
  // be a Float32Array.
  if (isInOrder && attribute.array instanceof Float32Array) return attribute.array;
  const { expanded, corners, fill } = startExpanding(...source);
  // The slice is counted in corners: 30,000 of them are 10,000 whole triangles.
  await runPass(corners, SLICE * 3, fill);
  return expanded;
}

/** Takes over the triangles of a foreign geometry; the topology is made by merging them afterwards. */
export function convertFromBufferGeometry(geometry: Geometry, source: BufferGeometry): void {
  const index = source.getIndex();
  const positions = expand(source.getAttribute('position'), index, 3);
  geometry.setAttribute('position', new RenderAttribute(positions, 3));
  geometry.setAttribute('normal', new RenderAttribute(new Float32Array(positions.length), 3));
  geometry.setAttribute('color', new RenderAttribute(new Float32Array(positions.length), 3));
  geometry.setAttribute('barycentric', new RenderAttribute(new Uint8Array(positions.length), 3));
  geometry.setAttribute('edgestates', new RenderAttribute(new Uint8Array(positions.length), 3));
  // Selection has one value per corner, the attributes above have three: 12 triangles give 36 and
  // 108.
  geometry.setAttribute('selection', new RenderAttribute(new Uint8Array(positions.length / 3), 1));
  // If the source has no UVs, the uv attribute of the geometry is left as it was.
  if (source.hasAttribute('uv')) {
    geometry.setAttribute('uv', new RenderAttribute(expand(source.getAttribute('uv'), index, 2), 2));
  }
  geometry.clearGroups();
  geometry.addGroup(0, positions.length / 3, 0);
}

async function makeTopology(geometry: Geometry, positions: Float32Array, uvs: Float32Array): Promise<void> {
  const soup = { positions, uvs, upscale: geometry.upscale, digits: geometry.upscaleValue };
  const mesh = await runMeshPass('weldTriangles', positions.length / 9, soup);
  if (mesh.brokenAmount > 0)
    hooks.reportWarning(`Left out ${mesh.brokenAmount} triangles with coordinates that are no numbers.`);
  // A face takes four numbers and is drawn as one triangle here. The lengths below follow this
  // count and not that of the input, since broken triangles are gone: 10 faces left of 12 give 90
  // numbers, not 108.
  const faceAmount = mesh.faces.length / 4;
  // The pass may answer the very array it was given, which can belong to the source or be returned
  // to the caller. The copy keeps later changes to the drawn positions out of it.
  const drawn = mesh.positions === positions ? positions.slice() : mesh.positions;
  geometry.setAttribute('position', new RenderAttribute(drawn, 3));
  geometry.setAttribute('normal', new RenderAttribute(new Float32Array(faceAmount * 9), 3));
  geometry.setAttribute('color', new RenderAttribute(new Float32Array(faceAmount * 9), 3));
  geometry.setAttribute('uv', new RenderAttribute(mesh.uvs, 2));
  geometry.setAttribute('barycentric', new RenderAttribute(mesh.barycentric, 3));
  geometry.setAttribute('edgestates', new RenderAttribute(new Uint8Array(faceAmount * 9), 3));
  geometry.setAttribute('selection', new RenderAttribute(new Uint8Array(faceAmount * 3), 1));
  geometry.clearGroups();
  geometry.addGroup(0, faceAmount * 3, 0);
  geometry.setFaceUVs(mesh.faceUVs);
  geometry.setFaceUVsUsed(mesh.faceUVs !== null);
  geometry.setVertices(mesh.vertices);
  // Normals and selection start again from zeros, because vertices and faces have new ids and
  // amounts after the weld.
  geometry.setVertexNormals(new Float64Array(mesh.vertices.length));
  geometry.setVertexSelectionFlags(new Uint8Array(mesh.vertices.length / 3));
  geometry.setVertexColors(null);
  geometry.setVertexColorsUsed(false);
  geometry.setFaces(mesh.faces);
  geometry.setFaceNormals(new Float64Array(faceAmount * 3));
  geometry.setFaceSelectionFlags(new Uint8Array(faceAmount));
  geometry.setFaceTextures(null);
  geometry.setFaceTexturesUsed(false);
  geometry.setFaceTriangles(mesh.faceTriangles);
  geometry.setFacePolygonsAndGroups(mesh.polygonsAndGroups);
  geometry._polygonData.makeOnePerFace(mesh.faces, 'corners');
  geometry.setPolygonNormals(new Float32Array(faceAmount * 3));
  geometry.setPolygonSelectionFlags(new Uint8Array(faceAmount));
  geometry._hasOnlyTriangles = true;
  // Only a finished edge build sets this to true again.
  geometry.__topologyComplete = false;
  geometry.computeBoundingBox();
  geometry.computeBoundingSphere();
}

/** Welds the triangles that are drawn into shared vertices and makes a face and a polygon of each. */
export function mergeVerticesAndPopulateFaces(geometry: Geometry): Promise<void> {
  return makeTopology(geometry, geometry.getPositions(), geometry.getUv());
}

/**
 * Makes the topology of a foreign geometry while the page stays responsive. Answers the corners of its triangles as
 * they came.
 */
export async function weldForeignTriangles(geometry: Geometry, source: BufferGeometry): Promise<Float32Array> {
  const index = source.getIndex();
  // Positions and UVs are expanded with the same index, so that corner n means the same corner in
  // both.
  const positions = await expandInSlices(source.getAttribute('position'), index, 3);
  const hasUVs = source.hasAttribute('uv');
  const uvs = hasUVs ? await expandInSlices(source.getAttribute('uv'), index, 2) : new Float32Array();
  await makeTopology(geometry, positions, uvs);
  // This can be the source's own array, so it must not be written to. Triangles that the weld left
  // out are still in it.
  return positions;
}
