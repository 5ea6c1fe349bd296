import { extendArray } from '../../base/arrays';
import { carryCornerValues } from '../../base/solids/cornerValues';
import { MOST_HULLS } from '../../base/solids/hollow';
import { type Body, keepShells, sortIntoBodies } from '../../base/solids/shells';
import { sideBySide, type TracedTriangles, triangleOf } from '../../base/solids/triangles';
import type { Wall } from '../../base/solids/walls';
import { countUp } from '../../base/sorting';
import type { Geometry } from '../../geometry/contracts';
import { Geometry as NewGeometry } from '../../geometry/geometry';
import { NUMBERS_PER_FACE } from '../../geometry/layout';
import { FaceList } from '../../profile/fill/regionFaces';
import { groupOfFace, polygonOfFace } from '../../region/elements';
import { allIds } from '../../region/idLists';
import { type CutOperand, toOperand } from '../cutOperands';
import { Renumbering, VertexSubset } from '../parts/faceSubsets';

/** What a closed surface has inside of its wall; fails where that can't be told. */
export type FindHollow = (wall: Wall) => Promise<TracedTriangles>;

/** The layer of a thick mesh that lies inside of the solid it was made from. */
export interface InnerLayer {
  source: Geometry;
  /** With the layer behind the vertices and faces of the source. */
  thick: Geometry;
  /** Where its vertices go when nothing is in their way. */
  free: Float64Array;
  /** Where they are, held back by walls. */
  held: Float64Array;
  thickness: number;
}

interface Hollows {
  /** Traced to the triangles of the whole solid. */
  mesh: TracedTriangles;
  /** By face of the source. */
  isReplaced: Uint8Array;
}

const looksOutward = ([outer, ...cavities]: Body) => outer.volume > 0 && cavities.every(({ volume }) => volume < 0);

const isMoved = (from: Float64Array, to: Float64Array, vertex: number) =>
  from[vertex * 3] !== to[vertex * 3] ||
  from[vertex * 3 + 1] !== to[vertex * 3 + 1] ||
  from[vertex * 3 + 2] !== to[vertex * 3 + 2];

function countStopped({ free, held }: InnerLayer): number {
  let count = 0;
  for (let vertex = 0; vertex < free.length / 3; vertex++) if (isMoved(free, held, vertex)) count++;
  return count;
}

/** A vertex that was taken all the way back tells of a surface that crosses itself, and has no inside to rely on. */
function isCrossed({ source, free, held }: InnerLayer, vertices: Uint32Array): boolean {
  const stopped = vertices.filter((vertex) => isMoved(free, held, vertex));
  return stopped.length > 0 && stopped.every((vertex) => isMoved(source.getVertices(), held, vertex));
}

/** The wall of one body, traced to the whole solid, and the vertices of the solid that its corners have. */
function wallOf({ free, thickness }: InnerLayer, solid: TracedTriangles, body: Body) {
  const own = keepShells(solid, body);
  const corners = own.triangles.map((_, at) => solid.triangles[own.sources[triangleOf(at)] * 3 + (at % 3)]);
  const layer = new Float64Array(own.positions.length);
  for (const [at, vertex] of own.triangles.entries())
    layer.set(free.subarray(corners[at] * 3, corners[at] * 3 + 3), vertex * 3);
  return { wall: { ...own, layer, thickness }, corners };
}

async function findHollows(layer: InnerLayer, operand: CutOperand, find: FindHollow): Promise<Hollows> {
  const sources = countUp(operand.material_index.length);
  const solid = { positions: operand.vertices, triangles: operand.face_indices, sources };
  let mesh: TracedTriangles = { positions: new Float64Array(0), triangles: countUp(0), sources: countUp(0) };
  const isReplaced = new Uint8Array(layer.source.getFaceAmount());
  // Sorting may turn triangles round.
  for (const body of sortIntoBodies({ ...solid, triangles: solid.triangles.slice() }).filter(looksOutward)) {
    const { wall, corners } = wallOf(layer, solid, body);
    if (!isCrossed(layer, corners)) continue;
    const hollow = await find(wall);
    mesh = sideBySide(mesh, { ...hollow, sources: hollow.sources.map((triangle) => wall.sources[triangle]) });
    for (const triangle of wall.sources) isReplaced[operand.material_index[triangle]] = 1;
  }
  return { mesh, isReplaced };
}

/** Adds the vertices of the hollows behind those of the mesh. */
function addVertices(geometry: Geometry, { positions, triangles }: TracedTriangles, cornerColors?: Float32Array): void {
  const first = geometry.getVertexAmount();
  geometry.setVertices(extendArray(geometry.getVertices(), positions));
  const known = geometry.areVertexColorsUsed() ? geometry.getVertexColors() : null;
  if (!known || !cornerColors) return;
  const colors = extendArray(known, positions.length);
  for (const [corner, vertex] of triangles.entries())
    colors.set(cornerColors.subarray(corner * 3, corner * 3 + 3), (first + vertex) * 3);
  geometry.setVertexColors(colors);
}

/** Each face of a hollow is like the one that it replaces. */
function writeMesh({ source, thick, free }: InnerLayer, operand: CutOperand, { mesh, isReplaced }: Hollows): Geometry {
  const amount = source.getFaceAmount();
  const faces = new FaceList(thick);
  const polygons = new Renumbering();
  const vertices = new VertexSubset(thick.getVertexAmount());
  for (let vertex = 0; vertex < source.getVertexAmount(); vertex++) vertices.of(vertex);
  const addLike = (face: number, corners: number[], uvs?: ArrayLike<number>) =>
    faces.add(corners, polygons.of(polygonOfFace(thick, face)), groupOfFace(thick, face), faces.slotOf(face), uvs);
  for (let face = 0; face < amount * 2; face++) {
    if (face >= amount && isReplaced[face - amount]) continue;
    const corners = thick.getFaces().subarray(face * NUMBERS_PER_FACE, (face + 1) * NUMBERS_PER_FACE);
    addLike(
      face,
      Array.from(corners, (vertex) => vertices.of(vertex)),
      faces.sourceUVs?.subarray(face * 8, face * 8 + 8),
    );
  }

  const onLayer = { positions: free, triangles: operand.face_indices };
  const carry = (values: Float32Array | undefined, width: number) =>
    values && carryCornerValues(mesh, { ...onLayer, values }, { ...onLayer, values }, width);
  const [uvs, colors] = [carry(operand.uv, 2), carry(operand.color, 3)];
  const geometry = new NewGeometry();
  vertices.copyInto(geometry, thick);
  const first = geometry.getVertexAmount();
  for (const [triangle, owner] of mesh.sources.entries()) {
    // A hollow looks out of itself, and its walls into it.
    const corners = [triangle * 3 + 2, triangle * 3 + 1, triangle * 3];
    addLike(
      amount + operand.material_index[owner],
      corners.map((corner) => first + mesh.triangles[corner]),
      uvs && corners.flatMap((corner) => [uvs[corner * 2], uvs[corner * 2 + 1]]),
    );
  }
  faces.writeInto(geometry);
  addVertices(geometry, mesh, colors);
  return geometry;
}

/** The thick mesh with the hollows of its bodies where the layer has passed through itself; elsewhere it stays. */
export async function hollowCrossedLayer(layer: InnerLayer, find: FindHollow): Promise<Geometry> {
  const stopped = countStopped(layer);
  if (stopped === 0 || stopped > MOST_HULLS) return layer.thick;
  const operand = toOperand(layer.source, allIds(layer.source.getFaceAmount()), 0);
  const hollows = await findHollows(layer, operand, find);
  return hollows.isReplaced.includes(1) ? writeMesh(layer, operand, hollows) : layer.thick;
}
