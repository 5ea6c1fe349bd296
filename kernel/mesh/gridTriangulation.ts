/*
 * Fills closed loops with faces that follow a rotated grid, either as a new mesh from the regions
 * of a sketch or as patches over the holes of an existing mesh. For each group a lattice holds the
 * points in plane coordinates, the loops are sorted into outlines and holes, and each region then
 * yields its faces column by column. Faces name lattice points until a shared list turns them into
 * output vertices, so positions must be final before faces enter the list. Long loops give up
 * their turn between columns, and a cancel travels up as null or false.
 */
import { Vector3 } from 'three';
import { extendArray } from '../base/arrays';
import { THREEkv } from '../base/namespace';
import { type LongOperation, nextTurn } from '../base/slices';
import type { Geometry as AnyMesh, ProfileGeometry } from '../geometry/contracts';
import { Geometry } from '../geometry/geometry';
import { type ContourHoleRelations, processContourHoleRelations } from '../profile/contourRelations';
import { toPathPoint } from '../profile/paths';
import { constrainedDelaunayTriangulation } from '../profile/triangulate';
import { cutFacesAtSides } from './faceCutting';
import { GridLattice } from './gridLattice';
import { GridRegion } from './gridRegion';
import type { IntersectionPlane } from './intersectionPlane';
import { extractFromVerticesAndFaces } from './renderBuffers';

/** Closed loops that lie in one plane. */
export interface PathGroup {
  /**
   * The last id joins back to the first by wrapping around, so a loop must not repeat its first id
   * at the end.
   */
  paths: readonly { ids: ArrayLike<number>; closed: boolean }[];
  plane: IntersectionPlane;
  /** False when the loops stand out of the plane here and there. */
  isCoplanar: boolean;
}

/** Pairs of ids, as "a;b", with 1 for those to use; in the order in which they were set. */
export type EdgeMap = ReadonlyMap<string, number>;

/** Chains edges into paths; a closed one repeats its first id at its end. */
export function createPathFromEdgeMap(edges: EdgeMap): number[][] {
  // An edge from a point to itself has to go, because as a start it would count as a closed path
  // at once.
  const remaining = [...edges]
    .filter(([, mark]) => mark === 1)
    .map(([key]) => key.split(';').map(Number))
    .filter(([a, b]) => a !== b);
  const paths: number[][] = [];
  for (let start = remaining.shift(); start; start = remaining.shift()) {
    const path = [...start];
    // Grows the path at either end until both ends meet. With 1;2, 3;4, 2;3 and 4;1 it starts as
    // 1,2, becomes 1,2,3 and 1,2,3,4, and then 4;1 matches the front, which gives 4,1,2,3,4.
    while (path[0] !== path[path.length - 1]) {
      const [front, back] = [path[0], path[path.length - 1]];
      const place = remaining.findIndex((edge) => edge.includes(front) || edge.includes(back));
      // No edge is left that touches either end, so the path is handed out open.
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
  // One cross product per side, whose sign tells on which side of it the point lies. For (0,0),
  // (4,0), (0,4) and the point (1,1) they are 4, 8 and 4, so it is inside; for (5,0) they are 0,
  // -4 and 20, so it is not.
  const sides = [
    (x2 - x1) * (y - y1) - (y2 - y1) * (x - x1),
    (x3 - x2) * (y - y2) - (y3 - y2) * (x - x2),
    (x1 - x3) * (y - y3) - (y1 - y3) * (x - x3),
  ];
  // Both signs are accepted, so the triangle may run either way round; a zero fits both tests,
  // which is what lets points on a side count.
  return sides.every((side) => side >= 0) || sides.every((side) => side <= 0) ? 1 : 0;
}

/**
 * Sorts loops by which lies in which, measured in the flat coordinates of the lattice. The result
 * is keyed by the index of the loop, and its holes are indices into the same array, so callers
 * must look both up in the loops passed here.
 */
function relate(lattice: GridLattice, loops: readonly number[][]): ContourHoleRelations {
  const contours = loops.map((loop) => loop.map((point) => toPathPoint(lattice.xs[point], lattice.ys[point])));
  return processContourHoleRelations(contours, false, true);
}

const loopsOf = (group: PathGroup) => group.paths.map(({ ids }) => Array.from(ids));

/** Lays points of the grid onto the surface that the outline spans. */
function drape(lattice: GridLattice, loops: readonly (readonly number[])[], points: Iterable<number>): void {
  const corners = loops.flat();
  const { xs, ys, positions } = lattice;
  const coordinates = corners.map((point) => [xs[point], ys[point]] as const);
  // Sides are pairs of places in the flattened corner list, not point ids, so each loop is shifted
  // by the lengths before it. After a loop of 4, a second loop of 3 gives 4-5, 5-6 and 6-4.
  const sides = loops.flatMap((loop, index) => {
    const first = loops.slice(0, index).reduce((sum, { length }) => sum + length, 0);
    return loop.map((_, place) => [first + place, first + ((place + 1) % loop.length)] as const);
  });
  // Back from places in the corner list to point ids of the lattice.
  const triangles = constrainedDelaunayTriangulation(coordinates, sides).map((triangle) =>
    triangle.map((place) => corners[place]),
  );
  for (const point of points) {
    const [x, y] = [xs[point], ys[point]];
    const holder = triangles.find(
      ([a, b, c]) => triangleContains(xs[a], ys[a], xs[b], ys[b], xs[c], ys[c], x, y) === 1,
    );
    // A point that no triangle holds keeps the position it had.
    if (!holder) continue;
    const [a, b, c] = holder;
    // Weights of the corners by area. In (0,0), (4,0), (0,4) the point (1,2) has area 16, shareB
    // 4/16 = 0.25 and shareC 8/16 = 0.5, which leaves 0.25 for the first corner. The same weights
    // applied to the 3D corners give the place on the surface.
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

/** Fills a region column by column; nothing when the user has cancelled. */
async function fillRegion(
  region: GridRegion,
  fill: (column: number) => number[][],
  operation: LongOperation,
): Promise<number[][] | null> {
  const faces: number[][] = [];
  for (let column = region.firstColumn; column <= region.lastColumn; column++) {
    // Waiting comes before the test, so that a cancel made during the pause is seen before the
    // next column is computed.
    await nextTurn();
    if (operation.aborting) return null;
    faces.push(...fill(column));
  }
  return faces;
}

/** Gathers faces with only the points that they use. */
class FaceList {
  /**
   * Four ids per face, with -1 in the last place of a triangle; polygonsAndGroups has two numbers
   * per face and vertices three per point, so the arrays must grow together.
   */
  readonly faces: number[] = [];
  readonly polygonsAndGroups: number[] = [];
  readonly vertices: number[] = [];

  add(faces: readonly number[][], polygon: number, group: number, vertexOf: (point: number) => number): void {
    for (const face of faces) {
      // Only four corners are stored, so faces have to be triangles or quads. Asking vertexOf here
      // is what creates vertices, hence points that no face uses are not stored.
      for (let corner = 0; corner < 4; corner++) this.faces.push(corner < face.length ? vertexOf(face[corner]) : -1);
      this.polygonsAndGroups.push(polygon, group);
    }
  }

  addVertex({ x, y, z }: Vector3): number {
    // push returns the new length, so the first point gives 3 / 3 - 1 = 0 and the second 6 / 3 - 1
    // = 1.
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
  const loops = loopsOf(group);
  // Shared by the regions of this group, so a point that two of them use becomes one vertex.
  // Another group has its own lattice and starts a new map.
  const outputs = new Map<number, number>();
  let polygon = firstPolygon;
  for (const [outline, { holes, isHole }] of Object.entries(relate(lattice, loops))) {
    // With skipHoles off, a hole is left out of the region around it and also filled as a region
    // with its own polygon.
    if (isHole && skipHoles) continue;
    const region = new GridRegion(
      lattice,
      loops[Number(outline)],
      holes.map((hole) => loops[hole]),
    );
    const faces = await fillRegion(region, (column) => region.fillColumn(column), operation);
    if (!faces) return false;
    if (!group.isCoplanar) {
      // Must run before the faces are added, since addVertex copies the coordinates. Points on the
      // outline are left out because they define the surface.
      drape(lattice, region.loops, new Set(faces.flat().filter((point) => !region.isOnOutline(point))));
    }
    list.add(faces, polygon++, 0, (point) => {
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
    // Compared with false itself, because 0 is a valid next polygon number when the first group
    // has no regions.
    if (next === false) return false;
    polygon = next;
  }
  const geometry = new Geometry();
  geometry.setVertices(Float64Array.from(list.vertices));
  geometry.setFaces(Int32Array.from(list.faces));
  geometry.setFacePolygonsAndGroups(Uint32Array.from(list.polygonsAndGroups));
  // Every fourth id is the last corner of a face; a negative one there marks a triangle.
  geometry._hasOnlyTriangles = list.faces.every((id, at) => at % 4 !== 3 || id < 0);
  await extractFromVerticesAndFaces(geometry);
  return geometry;
}

/** Which border edges the faces of a mesh run along, so that new faces run the other way. */
function findBorderSides(geometry: AnyMesh, loops: readonly number[][]): Set<string> {
  // Collects the directed sides of every face that touches a loop, as "from;to". That includes
  // sides away from the border, which does no harm as callers look up sides of a loop.
  const onLoops = new Set(loops.flat());
  const faces = geometry.getFaces();
  const sides = new Set<string>();
  for (let face = 0; face < geometry.getFaceAmount(); face++) {
    // Drops the -1 of triangles, so that the last real corner wraps to the first.
    const corners = Array.from(faces.subarray(face * 4, face * 4 + 4)).filter((id) => id >= 0);
    if (!corners.some((id) => onLoops.has(id))) continue;
    for (const [place, from] of corners.entries()) sides.add(`${from};${corners[(place + 1) % corners.length]}`);
  }
  return sides;
}

/** The outlines of a set of faces. */
function findOutlines(faces: readonly number[][]): number[][] {
  const uses = new Map<string, number>();
  for (const face of faces) {
    for (const [place, from] of face.entries()) {
      const to = face[(place + 1) % face.length];
      // The smaller id goes first, so both faces beside a side count under one key. Two quads with
      // a common side give seven keys: the common one counts 2, and the other six count 1 and form
      // the outline.
      const key = from < to ? `${from};${to}` : `${to};${from}`;
      uses.set(key, (uses.get(key) ?? 0) + 1);
    }
  }
  // A count of 1 is also the mark that selects an edge for chaining. The repeated first id is cut
  // off, as loops here close by wrapping.
  return createPathFromEdgeMap(uses).map((path) => path.slice(0, -1));
}

/** The faces that close one loop: cut at every line of the grid, or with no new point on the loop itself. */
async function fillLoop(region: GridRegion, cutsSides: boolean, operation: LongOperation): Promise<number[][] | null> {
  if (cutsSides) return fillRegion(region, (column) => region.fillColumn(column), operation);
  // Faces of the inner columns come first, since their outlines are what fillAround needs to join
  // them to the loop.
  const inner = await fillRegion(region, (column) => region.fillInnerColumn(column), operation);
  return inner && [...inner, ...region.fillAround(findOutlines(inner))];
}

/** A copy of the mesh with room for what fills its holes. */
function extendMesh(geometry: AnyMesh, list: FaceList): Geometry {
  const filled = geometry.topologyClone() as Geometry;
  const count = list.faces.length / 4;
  const colors = filled.areVertexColorsUsed() ? filled.getVertexColors() : null;
  const slots = filled.areFaceTexturesUsed() ? filled.getFaceTextures() : null;
  const uvs = filled.areFaceUVsUsed() ? filled.getFaceUVs() : null;
  filled.setVertices(extendArray(filled.getVertices(), list.vertices));
  // Each new point gets the color of the first vertex, as at % 3 runs through its three channels.
  if (colors)
    filled.setVertexColors(
      extendArray(
        colors,
        list.vertices.map((_, at) => colors[at % 3]),
      ),
    );
  filled.setFaces(extendArray(filled.getFaces(), list.faces));
  filled.setFacePolygonsAndGroups(extendArray(filled.getFacePolygonsAndGroups(), list.polygonsAndGroups));
  if (slots) filled.setFaceTextures(extendArray(slots, count));
  // Eight numbers per face: two for each of four corners.
  if (uvs) filled.setFaceUVs(extendArray(uvs, count * 8));
  filled._hasOnlyTriangles &&= list.faces.every((id, at) => at % 4 !== 3 || id < 0);
  return filled;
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
  const own = geometry.getVertexAmount();
  const points = Array.from({ length: own }, (_, id) => new Vector3().fromArray(geometry.getVertices(), id * 3));
  const list = new FaceList();
  const sidePoints = new Map<string, number[]>();
  let polygon = geometry.getPolygonAmount();
  for (const group of groups) {
    const loops = loopsOf(group);
    // The lattice gets the points of the whole mesh but only the ids on the loops, so a lattice
    // point below own has the same id as its mesh vertex.
    const lattice = new GridLattice(group.plane, degrees, points, loops.flat(), cellWidth, cellHeight);
    const border = findBorderSides(geometry, loops);
    const outputs = new Map<number, number>();
    const vertexOf = (point: number) => {
      // Mesh vertices keep their id and new points are numbered after them: with 100 vertices, the
      // first new point becomes 100. Reusing known ids lets neighboring regions and the side
      // points below share vertices.
      const known = point < own ? point : (outputs.get(point) ?? own + list.addVertex(lattice.positions[point]));
      outputs.set(point, known);
      return known;
    };
    for (const [outline, { holes, isHole }] of Object.entries(relate(lattice, loops))) {
      // A hole is not closed by itself; it still reaches the region around it through holes.
      if (isHole) continue;
      const region = new GridRegion(
        lattice,
        loops[Number(outline)],
        holes.map((hole) => loops[hole]),
      );
      const faces = await fillLoop(region, cutNeighborFaces, operation);
      if (!faces) return false;
      if (!group.isCoplanar) {
        drape(lattice, region.loops, new Set(faces.flat().filter((point) => !region.isOnOutline(point))));
      }
      const [from, to] = region.loops[0];
      // One side of the outer loop decides for the whole region. The faces are turned in place, so
      // this has to precede adding them to the list.
      if (border.has(`${to};${from}`)) for (const face of faces) face.reverse();
      list.add(faces, polygon++, 0, vertexOf);
      for (const loop of cutNeighborFaces ? region.loops : []) {
        for (const [place, a] of loop.entries()) {
          const b = loop[(place + 1) % loop.length];
          // The chain from splitSide includes both ends, which are dropped. The points are kept
          // for both directions, reversed for the second, because a face beside the side may run
          // along it either way.
          const between = lattice.splitSide(a, b).slice(1, -1).map(vertexOf);
          sidePoints.set(`${a};${b}`, between).set(`${b};${a}`, [...between].reverse());
        }
      }
    }
  }
  const filled = extendMesh(geometry, list);
  // Runs on the extended mesh, because the side points are ids of vertices that exist only there.
  // Sides without an entry report no points.
  if (cutNeighborFaces) await cutFacesAtSides(filled, { between: (a, b) => sidePoints.get(`${a};${b}`) ?? [] });
  await extractFromVerticesAndFaces(filled);
  return filled;
}

const functions = { triangulateProfile, triangulate, createPathFromEdgeMap, triangleContains };

declare module '../base/namespace' {
  interface KernelMembers {
    GridBasedTriangulationUtils: Readonly<typeof functions>;
  }
}

// Registration happens on import, so the module has to be loaded before these functions can be
// reached through the namespace.
THREEkv.GridBasedTriangulationUtils = functions;
