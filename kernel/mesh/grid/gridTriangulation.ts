import { Color, Vector3 } from 'three';
import { extendArray } from '../../base/arrays';
import { THREEkv } from '../../base/namespace';
import { PairTable } from '../../base/pairTable';
import { type LongOperation, nextTurn } from '../../base/slices';
import { countUp } from '../../base/sorting';
import { DrawingEdge, DrawingVertex } from '../../drawing/drawingEdge';
import { SweepGeometry } from '../../drawing/sweepGeometry';
import type { Geometry as AnyMesh, ProfileGeometry } from '../../geometry/contracts';
import { extractFromVerticesAndFaces } from '../../geometry/drawn/renderBuffers';
import { Geometry } from '../../geometry/geometry';
import type { IntersectionPlane } from '../../geometry/intersectionPlane';
import { polygonsAndGroupsOf } from '../../geometry/layout';
import { constrainedDelaunayTriangulation } from '../../profile/fill/triangulate';
import { processContourHoleRelations } from '../../profile/outlines/contourRelations';
import { toPathPoint } from '../../profile/outlines/paths';
import { blendColorAt, type PaintedPlace } from '../blendedColors';
import { cutFacesAtSides } from '../cutting/faceCutting';
import { GridLattice } from './gridLattice';
import { GridRegion } from './gridRegion';
import { findFaceToContinue } from './rimFaces';

/** Closed loops that lie in one plane. */
export interface PathGroup {
  paths: readonly { ids: ArrayLike<number>; closed: boolean }[];
  plane: IntersectionPlane;
  /** False when the loops stand out of the plane here and there. */
  isCoplanar: boolean;
}

/** Pairs of ids, as "a;b", with 1 for those to use; in the order in which they were set. */
type EdgeMap = ReadonlyMap<string, number>;

/** Chains edges into paths; a closed one repeats its first id at its end. */
export function createPathFromEdgeMap(edges: EdgeMap): number[][] {
  const remaining = [...edges]
    .filter(([, mark]) => mark === 1)
    .map(([key]) => key.split(';').map(Number))
    .filter(([a, b]) => a !== b);
  const paths: number[][] = [];
  for (let start = remaining.shift(); start; start = remaining.shift()) {
    const path = [...start];
    while (path[0] !== path[path.length - 1]) {
      const [front, back] = [path[0], path[path.length - 1]];
      const place = remaining.findIndex((edge) => edge.includes(front) || edge.includes(back));
      if (place < 0) break;
      const [[a, b]] = remaining.splice(place, 1);
      if (a === front) path.unshift(b);
      else if (b === front) path.unshift(a);
      else path.push(a === back ? b : a);
    }
    paths.push(path);
  }
  return paths;
}

/** 1 when the point lies in the triangle or on its sides. */
export function triangleContains(
  x1: number,
  y1: number,
  x2: number,
  y2: number,
  x3: number,
  y3: number,
  x: number,
  y: number,
): 0 | 1 {
  const sides = [
    (x2 - x1) * (y - y1) - (y2 - y1) * (x - x1),
    (x3 - x2) * (y - y2) - (y3 - y2) * (x - x2),
    (x1 - x3) * (y - y3) - (y1 - y3) * (x - x3),
  ];
  return sides.every((side) => side >= 0) || sides.every((side) => side <= 0) ? 1 : 0;
}

/** All at once, before one is filled: a corner that lies on a grid point must have its place when cells beside it ask. */
function layRegions(lattice: GridLattice, loops: readonly number[][], skipHoles: boolean): GridRegion[] {
  const contours = loops.map((loop) => loop.map((point) => toPathPoint(lattice.xs[point], lattice.ys[point])));
  return Object.entries(processContourHoleRelations(contours, false, true))
    .filter(([, { isHole }]) => !(isHole && skipHoles))
    .map(([outline, { holes }]) => {
      const inner = holes.map((hole) => loops[hole]);
      return new GridRegion(lattice, loops[Number(outline)], inner);
    });
}

/** The smallest regions that the paths enclose together: two of them may share sides, or touch in a point. */
function findRegions({ xs, ys }: GridLattice, group: PathGroup): number[][] {
  const graph = new SweepGeometry();
  const points: number[] = [];
  const sides = new PairTable();
  for (const { ids } of group.paths) {
    const corners = Array.from(ids, (id) => {
      const corner = graph.addVertex(new DrawingVertex(xs[id], ys[id]));
      points[corner] ??= id;
      return corner;
    });
    for (const [place, from] of corners.entries()) {
      const to = corners[(place + 1) % corners.length];
      const known = sides.size;
      if (from !== to && sides.add(from, to) === known) graph.addEdge(new DrawingEdge(from, to));
    }
  }
  const cycles = graph.extractPrimitives().filter(({ type }) => type === 'minimalCycle');
  return cycles.map(({ vertexIndices }) => vertexIndices.map((corner) => points[corner]));
}

/** Lays points of the grid onto the surface that the outline spans. */
function drape(lattice: GridLattice, loops: readonly (readonly number[])[], points: Iterable<number>): void {
  const corners = loops.flat();
  const { xs, ys, positions } = lattice;
  const coordinates = corners.map((point) => [xs[point], ys[point]] as const);
  const sides = loops.flatMap((loop, index) => {
    const first = loops.slice(0, index).reduce((sum, { length }) => sum + length, 0);
    return loop.map((_, place) => [first + place, first + ((place + 1) % loop.length)] as const);
  });
  const triangles = constrainedDelaunayTriangulation(coordinates, sides).map((triangle) =>
    triangle.map((place) => corners[place]),
  );
  for (const point of points) {
    const [x, y] = [xs[point], ys[point]];
    const holder = triangles.find(
      ([a, b, c]) => triangleContains(xs[a], ys[a], xs[b], ys[b], xs[c], ys[c], x, y) === 1,
    );
    if (!holder) continue;
    const [a, b, c] = holder;
    const area = (xs[b] - xs[a]) * (ys[c] - ys[a]) - (xs[c] - xs[a]) * (ys[b] - ys[a]);
    const shareB = ((x - xs[a]) * (ys[c] - ys[a]) - (xs[c] - xs[a]) * (y - ys[a])) / area;
    const shareC = ((xs[b] - xs[a]) * (y - ys[a]) - (x - xs[a]) * (ys[b] - ys[a])) / area;
    positions[point]
      .copy(positions[a])
      .multiplyScalar(1 - shareB - shareC)
      .addScaledVector(positions[b], shareB)
      .addScaledVector(positions[c], shareC);
  }
}

function drapeInside(lattice: GridLattice, region: GridRegion, faces: readonly number[][]): void {
  drape(lattice, region.loops, new Set(faces.flat().filter((point) => !region.isOnOutline(point))));
}

/** Fills a region column by column; nothing when the user has cancelled. */
async function fillRegion(
  region: GridRegion,
  fill: (column: number) => number[][],
  operation: LongOperation,
): Promise<number[][] | null> {
  const faces: number[][] = [];
  for (let column = region.firstColumn; column <= region.lastColumn; column++) {
    await nextTurn();
    if (operation.aborting) return null;
    for (const face of fill(column)) faces.push(face);
  }
  return faces;
}

/** Gathers faces with only the points that they use. */
class FaceList {
  readonly faces: number[] = [];
  readonly polygonsAndGroups: number[] = [];
  readonly slots: number[] = [];
  readonly vertices: number[] = [];

  add(faces: readonly number[][], polygon: number, vertexOf: (point: number) => number, group = 0, slot = 0): void {
    for (const face of faces) {
      for (let corner = 0; corner < 4; corner++) this.faces.push(corner < face.length ? vertexOf(face[corner]) : -1);
      this.polygonsAndGroups.push(polygon, group);
      this.slots.push(slot);
    }
  }

  addVertex({ x, y, z }: Vector3): number {
    return this.vertices.push(x, y, z) / 3 - 1;
  }
}

/** Adds the regions of one plane to the list; false when the user has cancelled. */
async function fillGroup(
  list: FaceList,
  lattice: GridLattice,
  group: PathGroup,
  skipHoles: boolean,
  firstPolygon: number,
  operation: LongOperation,
): Promise<number | false> {
  const outputs = new Map<number, number>();
  let polygon = firstPolygon;
  for (const region of layRegions(lattice, findRegions(lattice, group), skipHoles)) {
    const faces = await fillRegion(region, (column) => region.fillColumn(column), operation);
    if (!faces) return false;
    if (!group.isCoplanar) drapeInside(lattice, region, faces);
    list.add(faces, polygon++, (point) => {
      const known = outputs.get(point) ?? list.addVertex(lattice.positions[point]);
      outputs.set(point, known);
      return known;
    });
  }
  return polygon;
}

/** Fills the closed regions of a sketch with a grid of quads, cut along the outlines. False when it was cancelled. */
export async function triangulateProfile(
  operation: LongOperation,
  profile: ProfileGeometry,
  groups: readonly PathGroup[],
  cellWidth: number,
  cellHeight: number,
  degrees: number,
  skipHoles: boolean,
): Promise<Geometry | false> {
  const list = new FaceList();
  const points = profile.getVertices();
  let polygon = 0;
  for (const group of groups) {
    const lattice = new GridLattice(group.plane, degrees, points, points.keys(), cellWidth, cellHeight);
    const next = await fillGroup(list, lattice, group, skipHoles, polygon, operation);
    if (next === false) return false;
    polygon = next;
  }
  const geometry = new Geometry();
  geometry.setVertices(Float64Array.from(list.vertices));
  geometry.setFaces(Int32Array.from(list.faces));
  geometry.setFacePolygonsAndGroups(Uint32Array.from(list.polygonsAndGroups));
  geometry._hasOnlyTriangles = list.faces.every((id, at) => at % 4 !== 3 || id < 0);
  await extractFromVerticesAndFaces(geometry);
  return geometry;
}

/** The faces beside the loops, by the sides that they have in common and in the direction of the face. */
function findBorderFaces(geometry: AnyMesh, groups: readonly PathGroup[]): Map<string, number> {
  const isOnLoop = new Uint8Array(geometry.getVertexAmount());
  for (const { paths } of groups) for (const { ids } of paths) for (const id of Array.from(ids)) isOnLoop[id] = 1;
  const faces = geometry.getFaces();
  const border = new Map<string, number>();
  for (let first = 0; first < geometry.getFaceAmount() * 4; first += 4) {
    const corners = faces[first + 3] < 0 ? 3 : 4;
    for (let corner = 0; corner < corners; corner++) {
      const from = faces[first + corner];
      const to = faces[first + ((corner + 1) % corners)];
      if (isOnLoop[from] + isOnLoop[to] === 2) border.set(`${from};${to}`, first / 4);
    }
  }
  return border;
}

/** The outlines of a set of faces. */
function findOutlines(faces: readonly number[][]): number[][] {
  const uses = new Map<string, number>();
  for (const face of faces) {
    for (const [place, from] of face.entries()) {
      const to = face[(place + 1) % face.length];
      const key = from < to ? `${from};${to}` : `${to};${from}`;
      uses.set(key, (uses.get(key) ?? 0) + 1);
    }
  }
  return createPathFromEdgeMap(uses).map((path) => path.slice(0, -1));
}

/** The faces that close one loop: cut at every line of the grid, or with no new point on the loop itself. */
async function fillLoop(region: GridRegion, cutsSides: boolean, operation: LongOperation): Promise<number[][] | null> {
  if (cutsSides) return fillRegion(region, (column) => region.fillColumn(column), operation);
  const inner = await fillRegion(region, (column) => region.fillInnerColumn(column), operation);
  return inner && [...inner, ...region.fillAround(findOutlines(inner))];
}

const paintOf = (geometry: AnyMesh) => (geometry.areVertexColorsUsed() ? geometry.getVertexColors() : null);

/** A copy of the mesh with room for what fills its holes. */
function extendMesh(geometry: AnyMesh, { list, colors }: HoleFilling): Geometry {
  const filled = geometry.topologyClone() as Geometry;
  const ownColors = paintOf(filled);
  const slots = filled.areFaceTexturesUsed() ? filled.getFaceTextures() : null;
  const uvs = filled.areFaceUVsUsed() ? filled.getFaceUVs() : null;
  filled.setVertices(extendArray(filled.getVertices(), list.vertices));
  if (ownColors) filled.setVertexColors(extendArray(ownColors, colors));
  filled.setFaces(extendArray(filled.getFaces(), list.faces));
  filled.setFacePolygonsAndGroups(extendArray(polygonsAndGroupsOf(filled), list.polygonsAndGroups));
  if (slots) filled.setFaceTextures(extendArray(slots, list.slots));
  if (uvs) {
    filled.setFaceUVs(extendArray(uvs, list.slots.length * 8));
    filled.computeUVs(countUp(filled.getFaceAmount()).subarray(geometry.getFaceAmount()), 'Box UV');
  }
  filled._hasOnlyTriangles &&= list.faces.every((id, at) => at % 4 !== 3 || id < 0);
  return filled;
}

/** What closes the holes of a mesh: the new faces, and the new points on the sides of its own. */
class HoleFilling {
  readonly list = new FaceList();
  /** Of the new points, when the mesh has painted corners. */
  readonly colors: number[] = [];
  readonly #sidePoints = new Map<string, number[]>();
  readonly #geometry: AnyMesh;
  readonly #border: ReadonlyMap<string, number>;
  #polygon: number;

  constructor(geometry: AnyMesh, groups: readonly PathGroup[]) {
    this.#geometry = geometry;
    this.#border = findBorderFaces(geometry, groups);
    this.#polygon = geometry.getPolygonAmount();
  }

  between(a: number, b: number): number[] {
    return this.#sidePoints.get(`${a};${b}`) ?? [];
  }

  /** Closes the loops of one plane; false when the user has cancelled. */
  async add(
    { paths, plane, isCoplanar }: PathGroup,
    cutsSides: boolean,
    [width, height, degrees]: readonly [width: number, height: number, degrees: number],
    operation: LongOperation,
  ): Promise<boolean> {
    const own = [...new Set(paths.flatMap(({ ids }) => Array.from(ids)))];
    const places = new Map(own.map((vertex, place) => [vertex, place]));
    const loops = paths.map(({ ids }) => Array.from(ids, (vertex) => places.get(vertex) ?? 0));
    const points = own.map((vertex) => new Vector3().fromArray(this.#geometry.getVertices(), vertex * 3));
    const lattice = new GridLattice(plane, degrees, points, points.keys(), width, height);
    const vertexOf = this.#numberPoints(lattice, own);
    for (const region of layRegions(lattice, loops, true)) {
      const faces = await fillLoop(region, cutsSides, operation);
      if (!faces) return false;
      if (!isCoplanar) drapeInside(lattice, region, faces);
      this.#addFaces(
        faces,
        region.loops[0].map((place) => own[place]),
        vertexOf,
      );
      if (cutsSides) for (const loop of region.loops) this.#keepSidePoints(lattice, loop, vertexOf);
    }
    return true;
  }

  /** The points of the loops are vertices of the mesh, the others become new ones. */
  #numberPoints({ positions }: GridLattice, own: readonly number[]): (point: number) => number {
    const vertices = [...own];
    const paint = paintOf(this.#geometry);
    const rim = paint
      ? own.map(
          (vertex, at): PaintedPlace => ({
            place: positions[at],
            color: new Color().fromArray(paint, vertex * 3),
          }),
        )
      : [];
    return (point) => {
      if (vertices[point] === undefined) {
        const place = positions[point];
        vertices[point] = this.#geometry.getVertexAmount() + this.list.addVertex(place);
        if (paint) this.colors.push(...blendColorAt(place, rim).toArray());
      }
      return vertices[point];
    };
  }

  /** The new faces run along the border against those beside it, and belong to their part. */
  #addFaces(faces: number[][], loop: readonly number[], vertexOf: (point: number) => number): void {
    if (this.#border.has(`${loop[1]};${loop[0]}`)) for (const face of faces) face.reverse();
    const faceBeside = (from: number, to: number) =>
      this.#border.get(`${to};${from}`) ?? this.#border.get(`${from};${to}`);
    const beside = findFaceToContinue(this.#geometry, loop, faceBeside);
    const part = polygonsAndGroupsOf(this.#geometry)[beside * 2 + 1];
    this.list.add(faces, this.#polygon++, vertexOf, part, this.#geometry.getFaceTextures()?.[beside]);
  }

  #keepSidePoints(lattice: GridLattice, loop: readonly number[], vertexOf: (point: number) => number): void {
    for (const [place, from] of loop.entries()) {
      const chain = lattice.splitSide(from, loop[(place + 1) % loop.length]).map(vertexOf);
      const [a, b] = [chain[0], chain[chain.length - 1]];
      const between = chain.slice(1, -1);
      this.#sidePoints.set(`${a};${b}`, between).set(`${b};${a}`, [...between].reverse());
    }
  }
}

/**
 * Fills holes of a mesh with a grid of quads. With `cutNeighborFaces` the grid runs up to the border, and the faces
 * there are cut to match; else they stay as they are. False when it was cancelled.
 */
export async function triangulate(
  operation: LongOperation,
  geometry: AnyMesh,
  groups: readonly PathGroup[],
  cutNeighborFaces: boolean,
  cellWidth: number,
  cellHeight: number,
  degrees: number,
): Promise<Geometry | false> {
  const filling = new HoleFilling(geometry, groups);
  for (const group of groups) {
    if (!(await filling.add(group, cutNeighborFaces, [cellWidth, cellHeight, degrees], operation))) return false;
  }
  const filled = extendMesh(geometry, filling);
  if (cutNeighborFaces) await cutFacesAtSides(filled, filling, [], operation);
  if (operation.aborting) return false;
  await extractFromVerticesAndFaces(filled);
  return filled;
}

const functions = { triangulateProfile, triangulate, createPathFromEdgeMap, triangleContains };

declare module '../../base/namespace' {
  interface KernelMembers {
    GridBasedTriangulationUtils: Readonly<typeof functions>;
  }
}

THREEkv.GridBasedTriangulationUtils = functions;
