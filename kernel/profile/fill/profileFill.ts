import type { Vector3 } from 'three';
import { THREEkv } from '../../base/namespace';
import { publish } from '../../base/utilities';
import { makeAxesExact } from '../../drawing/drawingPlane';
import type { ProfileGeometry, ProfileVertex } from '../../geometry/contracts';
import { Geometry } from '../../geometry/geometry';
import { IntersectionPlane } from '../../geometry/intersectionPlane';
import { liesInPlane, type PathRecord } from '../coplanarPaths';
import { areaVectorOf, unflatten } from '../planes/planeFrames';
import { cellsPerUnit, type ToCell, VertexWelder } from '../profileBuilder';
import { type EdgePlane, PlanarGraph } from './planarGraph';
import { FaceList, facesOfRegion, nameCorners } from './regionFaces';
import { triangulateLoops, triangulateRegion } from './triangulate';
import '../utilities';

/** A mesh of one polygon for each region, with welded corners. */
class FillBuilder {
  readonly #vertices: ProfileVertex[] = [];
  readonly #welder: VertexWelder;
  readonly #faces = new FaceList();
  #polygons = 0;

  constructor(toCell: ToCell) {
    this.#welder = new VertexWelder(this.#vertices, toCell);
  }

  addPolygon(faces: readonly number[][], positionOf: (id: number) => Vector3): void {
    const welded = faces.map((corners) => corners.map((id) => this.#welder.weld(positionOf(id))));
    const whole = welded.filter((corners) => new Set(corners).size === corners.length);
    for (const corners of whole) this.#faces.add(corners, this.#polygons);
    if (whole.length > 0) this.#polygons++;
  }

  finish(): Geometry {
    const geometry = new Geometry();
    geometry.setVertices(Float64Array.from(this.#vertices.flatMap(({ x, y, z }) => [x + 0, y + 0, z + 0])));
    this.#faces.writeInto(geometry);
    geometry.computeBoundingBox();
    geometry.computeBoundingSphere();
    return geometry;
  }
}

/** Fills every region that the edges of the planes enclose, islands too. The result has vertices and faces only. */
export function triangulateProfile(profile: ProfileGeometry, planes: readonly EdgePlane[]): Geometry {
  const builder = new FillBuilder(cellsPerUnit(1e6));
  for (const plane of planes) {
    const planar = PlanarGraph.ofPlane(profile, plane);
    planar.addCrossingEdges(plane._edgeIds);
    for (const loops of planar.findRegions()) {
      const triangles = nameCorners(triangulateLoops(loops.map((loop) => loop.map(planar.pointOf))), loops);
      builder.addPolygon(
        triangles.map((corners) => corners.reverse()),
        (vertex) => unflatten(planar.pointOf(vertex), plane),
      );
    }
  }
  return builder.finish();
}

interface LoopGroup {
  /** The first loop runs counter-clockwise seen from the tip of its normal. */
  plane: IntersectionPlane;
  loops: number[][];
}

/** Flat loops that run the same way in one plane are filled together, so that one can be the hole of another. */
function groupLoops(profile: ProfileGeometry, paths: readonly PathRecord[]): LoopGroup[] {
  const groups = new Map<string | PathRecord, LoopGroup>();
  for (const path of paths) {
    if (!path.closed || path.ids.length < 3) continue;
    const points = path.ids.map((id) => profile.getVertices()[id]);
    // Taken from the whole loop: its first corner may be straight or turn inward.
    const normal = areaVectorOf(points).normalize();
    if (normal.lengthSq() === 0) continue;
    const plane = new IntersectionPlane(false).setFromPointAndNormal(points[1], normal);
    makeAxesExact(plane);
    const rounded = [normal.x * 10, normal.y * 10, normal.z * 10, plane._constant].map(Math.round);
    const key = liesInPlane(points, plane) ? rounded.join(';') : path;
    const group = groups.get(key) ?? { plane, loops: [] };
    groups.set(key, group);
    group.loops.push(path.ids);
  }
  return [...groups.values()];
}

/** Fills closed paths, plane by plane; the faces look to where their paths are seen counter-clockwise. */
export function triangulateProfileUsingPaths(profile: ProfileGeometry, paths: readonly PathRecord[]): Geometry {
  const builder = new FillBuilder((coordinate) => coordinate);
  for (const group of groupLoops(profile, paths)) {
    const planar = new PlanarGraph(profile, group.plane);
    for (const ids of group.loops) for (const [at, id] of ids.entries()) planar.join(id, ids[(at + 1) % ids.length]);
    const positionOf = (vertex: number) => profile.getVertices()[planar.graphToProfileVertex[vertex]];
    for (const loops of planar.findRegions()) {
      const triangles = nameCorners(triangulateRegion(loops.map((loop) => loop.map(planar.pointOf))), loops);
      builder.addPolygon(facesOfRegion(triangles, positionOf), positionOf);
    }
  }
  return builder.finish();
}

const functions = { triangulateProfile, triangulateProfileUsingPaths };

declare module '../utilities' {
  interface ProfileGeometryUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.ProfileGeometryUtils, functions);
