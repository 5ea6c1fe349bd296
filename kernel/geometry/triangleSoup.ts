/*
 * Turns the triangles of a foreign geometry, indexed or loose, into the tables of a Geometry.
 * convertFromBufferGeometry expands the corners into drawn attributes, which
 * mergeVerticesAndPopulateFaces welds later; weldForeignTriangles does both in one call. Either
 * way leads to makeTopology, which welds the corners, drops collapsed triangles, and fills the
 * arrays for drawing and for polygons in slices. In the result, face, polygon and drawn triangle
 * of the same number belong together.
 */
import type { BufferAttribute, BufferGeometry, InterleavedBufferAttribute } from 'three';
import { copyInSlices } from '../base/arrays';
import { DEFAULT_COLOR } from '../base/constants';
import { hooks } from '../base/hooks';
import { roundFloat } from '../base/numbers';
import { runPass } from '../base/slices';
import { PointTable } from '../base/weld';
import type { Geometry } from './contracts';
import { RenderAttribute } from './renderAttribute';

const SLICE = 10_000;
const READERS = ['getX', 'getY', 'getZ'] as const;

type Attribute = BufferAttribute | InterleavedBufferAttribute;

/** Brings the values of every corner into drawing order, whether the source shares its corners or not. */
function startExpanding(attribute: Attribute, index: BufferAttribute | null, itemSize: 2 | 3) {
  const corners = index?.count ?? attribute.count;
  // Corners that make no whole triangle are cut off: 10 corners leave 9, which is 27 numbers at an
  // item size of 3.
  const expanded = new Float32Array((corners - (corners % 3)) * itemSize);
  // Only such an attribute can be read straight from its array. Interleaved data has other values
  // in between, normalized integers need converting, and another item size would shift the places,
  // so those go through the getters.
  const isPlain = !('data' in attribute) && !attribute.normalized && attribute.itemSize === itemSize;
  // Works on any range of corners and touches no others, so one call or many slices give the same
  // result.
  const fill = (first: number, end: number) => {
    if (isPlain && !index) {
      expanded.set(attribute.array.subarray(first * itemSize, end * itemSize), first * itemSize);
      return;
    }
    for (let corner = first; corner < end; corner++) {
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

async function expandInSlices(...source: Parameters<typeof startExpanding>): Promise<Float32Array> {
  const { expanded, corners, fill } = startExpanding(...source);
  // Counted in corners, so a slice is 30,000 of them or 10,000 triangles, like the other passes.
  await runPass(corners, SLICE * 3, fill);
  return expanded;
}

/** Takes over the triangles of a foreign geometry; the topology is made by merging them afterwards. */
export function convertFromBufferGeometry(geometry: Geometry, source: BufferGeometry): void {
  const index = source.getIndex();
  const positions = expand(source.getAttribute('position'), index, 3);
  geometry.setAttribute('position', new RenderAttribute(positions, 3));
  // Zeros hold the place of the normals and of the attributes below up to the selection; merging
  // replaces them all.
  geometry.setAttribute('normal', new RenderAttribute(new Float32Array(positions.length), 3));
  geometry.setAttribute('color', new RenderAttribute(new Float32Array(positions.length), 3));
  geometry.setAttribute('barycentric', new RenderAttribute(new Uint8Array(positions.length), 3));
  geometry.setAttribute('edgestates', new RenderAttribute(new Uint8Array(positions.length), 3));
  geometry.setAttribute('selection', new RenderAttribute(new Uint8Array(positions.length / 3), 1));
  if (source.hasAttribute('uv')) {
    geometry.setAttribute('uv', new RenderAttribute(expand(source.getAttribute('uv'), index, 2), 2));
  }
  geometry.clearGroups();
  geometry.addGroup(0, positions.length / 3, 0);
}

/** Loose triangles: nine coordinates and six texture coordinates each, or none of the latter. */
interface Soup {
  positions: Float32Array;
  uvs: Float32Array;
}

/** The triangles that are left after welding: their corners, and which triangle of the soup each was. */
interface Welded {
  vertices: Float64Array;
  faces: Int32Array;
  origins: Uint32Array;
}

/**
 * Rounds the corners so that nearly equal positions become one point, and numbers the surviving
 * triangles without gaps. If the second of three triangles collapses, `origins` is 0, 2 and face 1
 * is the soup's triangle 2.
 */
async function weld(positions: Float32Array, upscale: number, digits: number): Promise<Welded> {
  const triangles = positions.length / 9;
  // An estimate: a closed triangle mesh has about half as many vertices as triangles. A cube of 12
  // triangles has 8 corners, where this gives 6.
  const points = new PointTable(Math.ceil(triangles / 2));
  const faces = new Int32Array(triangles * 4);
  const origins = new Uint32Array(triangles);
  const corners = new Float64Array(9);
  let kept = 0;
  let broken = 0;
  const addTriangle = (triangle: number) => {
    let total = 0;
    for (let at = 0; at < 9; at++) {
      corners[at] = roundFloat(positions[triangle * 9 + at], upscale, digits);
      total += corners[at];
    }
    // One sum tests all nine numbers, because NaN and infinity carry through every addition.
    if (!Number.isFinite(total)) {
      broken++;
      return;
    }
    // Compared after rounding, so slivers smaller than the rounding step go as well, without being
    // counted in the warning. This has to come before the points are added, or a dropped triangle
    // would leave vertices that no face uses.
    if (areEqual(corners, 0, 3) || areEqual(corners, 3, 6) || areEqual(corners, 6, 0)) return;
    for (let corner = 0; corner < 3; corner++) {
      const at = corner * 3;
      faces[kept * 4 + corner] = points.add(corners[at], corners[at + 1], corners[at + 2]);
    }
    // Marks the missing fourth corner. `kept` rises only in the next line, as the writes here
    // still need the old number.
    faces[kept * 4 + 3] = -1;
    origins[kept++] = triangle;
  };
  await runPass(triangles, SLICE, (from, to) => {
    for (let triangle = from; triangle < to; triangle++) addTriangle(triangle);
  });
  if (broken > 0) hooks.reportWarning(`Left out ${broken} triangles with coordinates that are no numbers.`);
  // When nothing was dropped the arrays already have the right length, and copying them is spared.
  const isWhole = kept === triangles;
  return {
    vertices: await copyInSlices(points.coordinates),
    faces: isWhole ? faces : faces.slice(0, kept * 4),
    origins: isWhole ? origins : origins.slice(0, kept),
  };
}

const areEqual = (corners: Float64Array, a: number, b: number): boolean =>
  corners[a] === corners[b] && corners[a + 1] === corners[b + 1] && corners[a + 2] === corners[b + 2];

/** Brings the kept triangles together at the front of what is drawn. */
function makeDrawnTriangles(geometry: Geometry, origins: Uint32Array, { positions, uvs }: Soup) {
  const count = origins.length;
  const hadUVs = uvs.length > 0;
  const [newPositions, newUVs] = [new Float32Array(count * 9), new Float32Array(count * 6)];
  const faceUVs = hadUVs ? new Float32Array(count * 8) : null;
  const colors = new Float32Array(count * 9);
  const barycentric = new Uint8Array(count * 9);
  const { r, g, b } = DEFAULT_COLOR;

  // Reads through `origins`, which closes the gaps: with origins 0, 2 the drawn triangle 1 takes
  // its nine coordinates from place 18 on.
  const fill = (first: number, end: number) => {
    for (let triangle = first; triangle < end; triangle++) {
      const from = origins[triangle] * 9;
      const to = triangle * 9;
      // These are the unrounded positions, so a drawn corner can differ slightly from its welded
      // vertex.
      for (let at = 0; at < 9; at++) newPositions[to + at] = positions[from + at];
      for (let at = 0; at < 9; at += 3) {
        colors[to + at] = r;
        colors[to + at + 1] = g;
        colors[to + at + 2] = b;
      }
      // Places 0, 4 and 8 give the three corners (1, 0, 0), (0, 1, 0) and (0, 0, 1).
      for (let at = 0; at < 9; at += 4) barycentric[to + at] = 1;
      // Six of the eight numbers per face are filled; the pair of the fourth corner stays zero.
      // Without source coordinates the loop does not run and the drawn ones stay zero too.
      for (let at = 0; faceUVs && at < 6; at++) {
        newUVs[triangle * 6 + at] = uvs[origins[triangle] * 6 + at];
        faceUVs[triangle * 8 + at] = newUVs[triangle * 6 + at];
      }
    }
  };
  // Call this only after `fill` has covered all triangles, since the attributes take the arrays as
  // they are.
  const use = () => {
    geometry.setAttribute('position', new RenderAttribute(newPositions, 3));
    geometry.setAttribute('normal', new RenderAttribute(new Float32Array(count * 9), 3));
    geometry.setAttribute('color', new RenderAttribute(colors, 3));
    geometry.setAttribute('uv', new RenderAttribute(newUVs, 2));
    geometry.setAttribute('barycentric', new RenderAttribute(barycentric, 3));
    geometry.setAttribute('edgestates', new RenderAttribute(new Uint8Array(count * 9), 3));
    geometry.setAttribute('selection', new RenderAttribute(new Uint8Array(count * 3), 1));
    geometry.clearGroups();
    geometry.addGroup(0, count * 3, 0);
    geometry.setFaceUVs(faceUVs);
    geometry.setFaceUVsUsed(hadUVs);
  };
  return { fill, use };
}

/** Every face is a polygon of its own, drawn as the triangle of the same number. */
function makePolygonPerFace(geometry: Geometry, faces: Int32Array) {
  const count = faces.length / 4;
  // Each face has two places for triangles but uses one here: face 5 gets triangle 5 and -1.
  const triangles = new Int32Array(count * 2);
  const polygonsAndGroups = new Uint32Array(count * 2);
  const faceRanges = new Uint32Array(count * 2);
  const vertexRanges = new Uint32Array(count * 2);
  const faceIds = new Uint32Array(count);
  const vertexIds = new Uint32Array(count * 3);

  const fill = (first: number, end: number) => {
    for (let face = first; face < end; face++) {
      triangles[face * 2] = face;
      triangles[face * 2 + 1] = -1;
      // The second number of each pair stays 0, the same for all faces.
      polygonsAndGroups[face * 2] = face;
      faceRanges[face * 2] = face;
      faceRanges[face * 2 + 1] = 1;
      faceIds[face] = face;
      // Start and count again: polygon 4 has its corners at places 12 to 14.
      vertexRanges[face * 2] = face * 3;
      vertexRanges[face * 2 + 1] = 3;
      for (let corner = 0; corner < 3; corner++) vertexIds[face * 3 + corner] = faces[face * 4 + corner];
    }
  };
  const use = () => {
    geometry.setFaceTriangles(triangles);
    geometry.setFacePolygonsAndGroups(polygonsAndGroups);
    geometry.setPolygonFaceStartCount(faceRanges);
    geometry.setPolygonFaceIds(faceIds);
    geometry.setPolygonVertexStartCount(vertexRanges);
    geometry.setPolygonVertexIds(vertexIds);
    geometry.setPolygonNormals(new Float32Array(count * 3));
    geometry.setPolygonSelectionFlags(new Uint8Array(count));
  };
  return { fill, use };
}

/**
 * Welding comes first, because the number of triangles kept sets the size of everything after it.
 */
async function makeTopology(geometry: Geometry, soup: Soup): Promise<void> {
  const { vertices, faces, origins } = await weld(soup.positions, geometry.upscale, geometry.upscaleValue);
  const drawn = makeDrawnTriangles(geometry, origins, soup);
  await runPass(origins.length, SLICE, drawn.fill);
  const polygons = makePolygonPerFace(geometry, faces);
  await runPass(origins.length, SLICE, polygons.fill);
  // From here on nothing is awaited, so other code finds either the former tables or the complete
  // new set, never a mixture.
  drawn.use();
  geometry.setVertices(vertices);
  // Vertex, face and polygon normals are only given room here; they stay zero until they are
  // computed.
  geometry.setVertexNormals(new Float64Array(vertices.length));
  geometry.setVertexSelectionFlags(new Uint8Array(vertices.length / 3));
  geometry.setVertexColors(null);
  geometry.setVertexColorsUsed(false);
  geometry.setFaces(faces);
  geometry.setFaceNormals(new Float64Array((faces.length / 4) * 3));
  geometry.setFaceSelectionFlags(new Uint8Array(faces.length / 4));
  geometry.setFaceTextures(null);
  geometry.setFaceTexturesUsed(false);
  polygons.use();
  geometry._hasOnlyTriangles = true;
  // Edges and the rings around the vertices have not been built at this point.
  geometry.__topologyComplete = false;
  geometry.computeBoundingBox();
  geometry.computeBoundingSphere();
}

/** Welds the triangles that are drawn into shared vertices and makes a face and a polygon of each. */
export function mergeVerticesAndPopulateFaces(geometry: Geometry): Promise<void> {
  // The drawn arrays are read between slices and must not be changed until the promise settles.
  return makeTopology(geometry, { positions: geometry.getPositions(), uvs: geometry.getUv() });
}

/**
 * Makes the topology of a foreign geometry while the page stays responsive. Answers the corners of its triangles as
 * they came.
 */
export async function weldForeignTriangles(geometry: Geometry, source: BufferGeometry): Promise<Float32Array> {
  const index = source.getIndex();
  const positions = await expandInSlices(source.getAttribute('position'), index, 3);
  const hasUVs = source.hasAttribute('uv');
  // An empty array tells makeDrawnTriangles that there are none, which leaves the stored face
  // coordinates null.
  const uvs = hasUVs ? await expandInSlices(source.getAttribute('uv'), index, 2) : new Float32Array();
  await makeTopology(geometry, { positions, uvs });
  // Unrounded and with dropped triangles still in it, so its numbering can differ from that of the
  // faces.
  return positions;
}
