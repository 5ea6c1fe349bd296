import { Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import { publish } from '../base/utilities';
import { Geometry } from '../geometry/geometry';
import type { IntersectionPlane } from '../geometry/intersectionPlane';
import { widenTouchingPaths } from '../profile/clip';
import { type ContourHoleRelations, processContourHoleRelations, triangulatePaths } from '../profile/contourRelations';
import { type PathSet, pathArea } from '../profile/paths';
import { placePathPoint } from '../profile/planeUtils';

export interface Caps {
  bottom?: boolean;
  top?: boolean;
}

const BOTH_CAPS: Caps = { bottom: true, top: true };
const point = new Vector3();

/** Collects faces, each with its polygon, and makes the geometry. */
class FaceList {
  readonly #faces: number[] = [];
  readonly #polygons: number[] = [];
  #polygon = 0;

  /** Faces that the user edits as one flat region. */
  addPolygon(faces: readonly (readonly number[])[]): void {
    for (const [a, b, c, d = -1] of faces) {
      this.#faces.push(a, b, c, d);
      this.#polygons.push(this.#polygon, 0);
    }
    this.#polygon++;
  }

  makeGeometry(vertices: readonly number[]): Geometry {
    const geometry = new Geometry();
    const colors = new Float32Array(vertices.length);
    for (let at = 0; at < colors.length; at += 3) THREEkv.DEFAULT_COLOR.toArray(colors, at);
    geometry.setVertices(Float64Array.from(vertices));
    geometry.setVertexColors(colors);
    geometry.setFaces(Int32Array.from(this.#faces));
    geometry._hasOnlyTriangles = false;
    geometry.setFacePolygonsAndGroups(Uint32Array.from(this.#polygons));
    return geometry;
  }
}

function placePaths(loops: PathSet, plane: IntersectionPlane, distance: number): number[] {
  return loops.flat().flatMap((pathPoint) => placePathPoint(pathPoint, plane, point, distance).toArray());
}

/** Outer paths with their holes behind them, as triangles number them. */
function listLoops(paths: PathSet, relations: ContourHoleRelations): { loops: PathSet; isHole: boolean[] } {
  const loops: PathSet = [];
  const isHole: boolean[] = [];
  for (const [outer, { holes }] of Object.entries(relations)) {
    loops.push(paths[Number(outer)], ...holes.map((hole) => paths[hole]));
    isHole.push(false, ...holes.map(() => true));
  }
  return { loops, isHole };
}

/** A prism with holes: the outlines in the plane, raised along its normal. */
export function extrudePlanePaths(
  paths: PathSet,
  relations: ContourHoleRelations,
  plane: IntersectionPlane,
  distance: number,
  caps: Caps = BOTH_CAPS,
): Geometry {
  const given = listLoops(paths, relations).loops;
  const parted = widenTouchingPaths(given, 1);
  return parted === given
    ? buildPrism(paths, relations, plane, distance, caps)
    : buildPrism(parted, processContourHoleRelations(parted), plane, distance, caps);
}

function buildPrism(
  paths: PathSet,
  relations: ContourHoleRelations,
  plane: IntersectionPlane,
  distance: number,
  caps: Caps,
): Geometry {
  const { loops, isHole } = listLoops(paths, relations);
  const bottom = placePaths(loops, plane, 0);
  const above = bottom.length / 3;
  const list = new FaceList();
  let first = 0;
  for (const [index, loop] of loops.entries()) {
    // Outlines may run either way; the walls look outward all the same.
    const runsBackward = pathArea(loop) < 0 !== isHole[index];
    for (let corner = 0; corner < loop.length; corner++) {
      const [here, next] = [first + corner, first + ((corner + 1) % loop.length)];
      const [from, to] = runsBackward ? [here, next] : [next, here];
      list.addPolygon([[from, to, above + to, above + from]]);
    }
    first += loop.length;
  }
  const triangles = triangulatePaths(paths, relations);
  if (caps.bottom) for (const region of triangles) list.addPolygon(region);
  if (caps.top) {
    for (const region of triangles) list.addPolygon(region.map(([a, b, c]) => [above + c, above + b, above + a]));
  }
  const geometry = list.makeGeometry([...bottom, ...placePaths(loops, plane, distance)]);
  if (distance < 0 !== plane.hasMirroredAxes()) turnInsideOut(geometry);
  return geometry;
}

/** Raised against the normal, or on mirrored axes, everything looks inward. */
function turnInsideOut(geometry: Geometry): void {
  const faces = geometry.getFaces();
  for (let at = 0; at < faces.length; at += 4) faces.subarray(at, at + (faces[at + 3] < 0 ? 3 : 4)).reverse();
}

/** The flat surface between the outlines, which looks along the plane's normal. */
export function extrudeSurfaceFromPlanePaths(
  paths: PathSet,
  relations: ContourHoleRelations,
  plane: IntersectionPlane,
): Geometry {
  const list = new FaceList();
  const isMirrored = plane.hasMirroredAxes();
  for (const region of triangulatePaths(paths, relations)) {
    list.addPolygon(isMirrored ? region : region.map(([a, b, c]) => [c, b, a]));
  }
  return list.makeGeometry(placePaths(listLoops(paths, relations).loops, plane, 0));
}

const functions = { extrudePlanePaths, extrudeSurfaceFromPlanePaths };

declare module '../base/utilities' {
  interface GeometryUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.GeometryUtils, functions);
