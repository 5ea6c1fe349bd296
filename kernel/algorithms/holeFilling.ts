import { extendArray } from '../base/arrays';
import { THREEkv } from '../base/namespace';
import { chainLoops, chainRims, meanOver } from '../base/solids/loops';
import type { Geometry as AnyGeometry, Mesh as SceneMesh } from '../geometry/contracts';
import { Geometry } from '../geometry/geometry';
import { cornerCountOf, NO_ID, NUMBERS_PER_FACE } from '../geometry/layout';
import { Mesh } from '../geometry/mesh';
import { PhongMaterial } from '../materials/meshMaterials';

const OF_ONE_FACE = 1;

/** An edge on the rim of a hole, running as the face that owns it does. */
class Edge {
  next: Edge = this;

  constructor(
    readonly v1: number,
    readonly v2: number,
  ) {}
}

/** Each edge learns which one follows it. */
function linkLoops(edges: readonly Edge[], loops: readonly number[][]): Edge[][] {
  const linked = loops.map((loop) => loop.map((edge) => edges[edge]));
  for (const loop of linked) for (const [place, edge] of loop.entries()) edge.next = loop[(place + 1) % loop.length];
  return linked;
}

const startsOf = (edges: readonly Edge[]) => edges.map(({ v1 }) => v1);
const endsOf = (edges: readonly Edge[]) => edges.map(({ v2 }) => v2);

/** Takes one closed loop out of the list and answers its first edge. */
function detectHole(edges: Edge[]): Edge | undefined {
  const [loop] = linkLoops(edges, chainLoops(startsOf(edges), endsOf(edges)));
  const taken = new Set(loop);
  const left = edges.filter((edge) => !taken.has(edge));
  edges.length = 0;
  for (const edge of left) edges.push(edge);
  return loop?.[0];
}

/** The first edge of every loop of edges that have only one face. */
function detectHoles({ geometry }: SceneMesh): Edge[] {
  geometry.initEdgeTypes();
  const [faces, types, faceEdges] = [geometry.getFaces(), geometry.getEdgeTypes(), geometry._faceData._faceEdges];
  const open: Edge[] = [];
  const thirds: number[] = [];
  for (let face = 0; face < geometry.getFaceAmount(); face++) {
    const first = face * NUMBERS_PER_FACE;
    const corners = cornerCountOf(faces, face);
    for (let corner = 0; corner < corners; corner++) {
      if (types[faceEdges[first + corner]] !== OF_ONE_FACE) continue;
      open.push(new Edge(faces[first + corner], faces[first + ((corner + 1) % corners)]));
      thirds.push(faces[first + ((corner + 2) % corners)]);
    }
  }
  const rims = chainRims(geometry.getVertices(), { starts: startsOf(open), ends: endsOf(open), thirds });
  return linkLoops(open, rims).map(([first]) => first);
}

/** Without the spare room that the arrays have while sculpting; a mesh that was never sculpted has no colours or materials. */
function readArrays(geometry: AnyGeometry) {
  const length = geometry.getVertexAmount() * 3;
  const { _vertexColors: colors, _materials: materials } = geometry._vertexData;
  const inUse = (values: Float32Array | null) =>
    values && values.length >= length ? values.subarray(0, length) : undefined;
  return {
    positions: geometry.getVertices().subarray(0, length),
    faces: geometry.getFaces().subarray(0, geometry.getFaceAmount() * NUMBERS_PER_FACE),
    colors: inUse(colors),
    materials: inUse(materials),
  };
}

/** Appends the fan of one hole to `faces`, and its centre to the other lists. */
function advancingFrontMesh(
  { geometry }: SceneMesh,
  loop: Edge,
  faces: number[],
  positions: number[],
  colors: number[],
  materials: number[],
): void {
  const own = readArrays(geometry);
  const centre = geometry.getVertexAmount() + positions.length / 3;
  const rim: number[] = [];
  for (let edge = loop; rim.length === 0 || edge !== loop; edge = edge.next) {
    faces.push(centre, edge.v2, edge.v1, NO_ID);
    rim.push(edge.v1);
  }
  positions.push(...meanOver(own.positions, rim));
  if (own.colors) colors.push(...meanOver(own.colors, rim));
  if (own.materials) materials.push(...meanOver(own.materials, rim));
}

/** A mesh for the algorithms of sculpting; it is not drawn. */
function createMesh(
  source: SceneMesh,
  positions: Float64Array,
  faces: Int32Array,
  colors?: Float32Array,
  materials?: Float32Array,
): Mesh {
  const geometry = new Geometry();
  geometry.setVertices(positions);
  geometry.setVertexNormals(new Float64Array(positions.length));
  geometry.setVertexColors(colors);
  geometry._vertexData._materials = materials ?? null;
  geometry.setFaces(faces);
  geometry.setFaceNormals(new Float64Array(geometry.getFaceAmount() * 3));
  geometry._hasOnlyTriangles = source.geometry._hasOnlyTriangles;
  geometry._transformData = source.geometry._transformData;
  geometry.initSculptingData(true);
  return new Mesh(geometry, new PhongMaterial());
}

/** A new mesh with a fan of triangles in every hole; the same one when it has none. */
function closeHoles(mesh: SceneMesh): SceneMesh {
  const holes = detectHoles(mesh);
  if (holes.length === 0) return mesh;
  const [faces, positions, colors, materials]: number[][] = [[], [], [], []];
  for (const hole of holes) advancingFrontMesh(mesh, hole, faces, positions, colors, materials);
  const own = readArrays(mesh.geometry);
  return createMesh(
    mesh,
    extendArray(own.positions, positions),
    extendArray(own.faces, faces),
    own.colors && extendArray(own.colors, colors),
    own.materials && extendArray(own.materials, materials),
  );
}

/** Without holes, and with a colour and a material for each vertex. */
function createClosedMesh(mesh: SceneMesh): SceneMesh {
  const closed = closeHoles(mesh);
  const { positions, faces, colors, materials } = readArrays(closed.geometry);
  return colors && materials ? closed : createMesh(mesh, positions, faces, colors, materials);
}

export const HoleFilling = {
  Edge,
  detectHole,
  detectHoles,
  advancingFrontMesh,
  createMesh,
  closeHoles,
  createClosedMesh,
};

declare module '../base/namespace' {
  interface KernelMembers {
    HoleFilling: typeof HoleFilling;
  }
}

THREEkv.HoleFilling = HoleFilling;
