/*
 * Rebuilds a geometry's faces so that vertices lying on their sides become corners. CutFaces takes
 * the faces one by one and appends each to new arrays, either as it was or as the pieces of its
 * triangulated outline. Polygon, group, slot and tracking pass from a face to its pieces.
 * cutFacesAtSides drives this in slices and hands the arrays to the geometry only after the last
 * one; as every slice reads the old faces, the geometry must stay unchanged until then.
 */
import { Vector3 } from 'three';
import { GrowingNumbers } from '../../base/growingNumbers';
import { type LongOperation, runInSlices } from '../../base/slices';
import type { Geometry, Ids } from '../../geometry/contracts';
import { calculateBufferNormal } from '../../geometry/drawn/triangleNormals';
import { IntersectionPlane } from '../../geometry/intersectionPlane';
import { polygonsAndGroupsOf } from '../../geometry/layout';
import { constrainedDelaunayTriangulation } from '../../profile/fill/triangulate';
import { checkIfQuadIsConvex, findQuad } from '../quads';

const SLICE = 2500;

/**
 * Scratch objects that every cut overwrites; a cut has no await inside, so runs that overlap do
 * not disturb one another.
 */
const plane = new IntersectionPlane(false);
const direction = new Vector3();

/** Knows the vertices that lie on the way from one vertex to another. */
export interface SidePoints {
  /**
   * Must list the vertices in order from a to b, as they enter the outline in this order. The face
   * across the side asks with a and b swapped.
   */
  between(a: number, b: number): readonly number[];
}

/** A corner of an outline: its vertex, and its place on the outline of the old face. */
interface OutlineCorner {
  vertex: number;
  uv: [u: number, v: number];
}

/** Writes the faces anew; those with vertices on their sides are cut into pieces. */
class CutFaces {
  readonly faces: GrowingNumbers<Int32Array>;
  readonly uvs: GrowingNumbers<Float32Array>;
  readonly slots: GrowingNumbers<Uint8Array>;
  readonly polygonsAndGroups: GrowingNumbers<Uint32Array>;
  /**
   * Indices among the new faces, not the old ones.
   */
  readonly tracked: number[] = [];
  hasOnlyTriangles = true;
  cutFaces = 0;
  readonly #geometry: Geometry;
  readonly #sides: SidePoints;
  readonly #isTracked: Uint8Array;

  constructor(geometry: Geometry, sides: SidePoints, trackedFaces: Ids) {
    const count = geometry.getFaceAmount();
    this.#geometry = geometry;
    this.#sides = sides;
    this.#isTracked = new Uint8Array(count);
    for (let index = 0; index < trackedFaces.length; index++) this.#isTracked[trackedFaces[index]] = 1;
    this.faces = new GrowingNumbers(new Int32Array(count * 4));
    this.uvs = new GrowingNumbers(new Float32Array(geometry.areFaceUVsUsed() ? count * 8 : 0));
    this.slots = new GrowingNumbers(new Uint8Array(geometry.areFaceTexturesUsed() ? count : 0));
    this.polygonsAndGroups = new GrowingNumbers(new Uint32Array(count * 2));
  }

  add(face: number): void {
    if (!this.#hasSidePoints(face)) {
      this.#copy(face);
      return;
    }
    const corners = this.#corners(face);
    const outline = corners.flatMap((corner, place) => this.#walkSide(corner, corners[(place + 1) % corners.length]));
    const pieces = this.#cut(corners, outline);
    // Without a triangulation the face stays as it was and does not count as cut.
    if (pieces.length === 0) {
      this.#copy(face);
      return;
    }
    this.cutFaces++;
    for (const piece of pieces) this.#write(face, piece);
  }

  #hasSidePoints(face: number): boolean {
    const faces = this.#geometry.getFaces();
    // A negative fourth id marks a triangle.
    const corners = faces[face * 4 + 3] < 0 ? 3 : 4;
    for (let corner = 0; corner < corners; corner++) {
      const next = faces[face * 4 + ((corner + 1) % corners)];
      if (this.#sides.between(faces[face * 4 + corner], next).length > 0) return true;
    }
    return false;
  }

  #corners(face: number): OutlineCorner[] {
    const uvs = this.#geometry.getFaceUVs();
    const vertices = Array.from(this.#geometry.getFaces().subarray(face * 4, face * 4 + 4)).filter((id) => id >= 0);
    return vertices.map((vertex, corner) => {
      const at = face * 8 + corner * 2;
      return { vertex, uv: uvs ? [uvs[at], uvs[at + 1]] : [0, 0] };
    });
  }

  /** A corner and the vertices that lie on the side to the next. */
  #walkSide(corner: OutlineCorner, next: OutlineCorner): OutlineCorner[] {
    const start = this.#positionOf(corner.vertex);
    const length = start.distanceTo(this.#positionOf(next.vertex)) || 1;
    const lying = this.#sides.between(corner.vertex, next.vertex).map((vertex): OutlineCorner => {
      // With u 0.2 here and 0.6 at the next corner, a vertex a quarter of the way along gets 0.2 +
      // 0.4 * 0.25 = 0.3.
      const share = start.distanceTo(this.#positionOf(vertex)) / length;
      const [u, v] = corner.uv;
      return { vertex, uv: [u + (next.uv[0] - u) * share, v + (next.uv[1] - v) * share] };
    });
    // The next corner is left out, as its own walk begins with it; so the joined walks name no
    // corner twice.
    return [corner, ...lying];
  }

  #positionOf(vertex: number): Vector3 {
    return new Vector3().fromArray(this.#geometry.getVertices(), vertex * 3);
  }

  /** The triangulator's pieces run the other way round than the faces: the plane's axes are left-handed. */
  #cut(corners: OutlineCorner[], outline: OutlineCorner[]): OutlineCorner[][] {
    // The first three corners set the plane. A fourth one off that plane is flattened just for the
    // triangulation; the pieces keep their real vertices.
    const [a, b, c] = corners.map(({ vertex }) => this.#positionOf(vertex));
    const normal = calculateBufferNormal(a.x, a.y, a.z, b.x, b.y, b.z, c.x, c.y, c.z);
    plane.setFromPointAndNormal(a, direction.fromArray(normal));
    const positions = outline.map(({ vertex }) => this.#positionOf(vertex));
    const points = positions.map((position): [number, number] => {
      const { x, y } = plane.projectPoint(position.clone());
      return [x, y];
    });
    // Fixes the outline's sides as edges, the last one leading back to the first point, so that
    // the triangles keep to them.
    const edges = points.map((_, index): [number, number] => [index, (index + 1) % points.length]);
    const triangles = constrainedDelaunayTriangulation(points, edges);
    // Two triangles, as from an outline of four points, become one quad when it is convex; its
    // corners are reversed like those of the triangles below.
    if (triangles.length === 2) {
      const [q0, q1, q2, q3] = findQuad(...triangles[0], ...triangles[1]);
      if (checkIfQuadIsConvex(positions[q3], positions[q2], positions[q1], positions[q0])) {
        return [[q3, q2, q1, q0].map((place) => outline[place])];
      }
    }
    return triangles.map(([a, b, c]) => [outline[c], outline[b], outline[a]]);
  }

  #copy(face: number): void {
    const [faces, uvs] = [this.#geometry.getFaces(), this.#geometry.getFaceUVs()];
    for (let at = face * 4; at < face * 4 + 4; at++) this.faces.push(faces[at]);
    if (this.#geometry.areFaceUVsUsed()) for (let at = face * 8; at < face * 8 + 8; at++) this.uvs.push(uvs?.[at] ?? 0);
    this.#finishFace(face);
  }

  #write(face: number, corners: OutlineCorner[]): void {
    // Each face takes four places, so a triangle gets -1 as its fourth vertex and 0, 0 as the
    // coordinates there.
    for (let corner = 0; corner < 4; corner++) {
      this.faces.push(corners[corner]?.vertex ?? -1);
      if (!this.#geometry.areFaceUVsUsed()) continue;
      const [u, v] = corners[corner]?.uv ?? [0, 0];
      this.uvs.push(u);
      this.uvs.push(v);
    }
    this.#finishFace(face);
  }

  /** What every piece takes over from its face. */
  #finishFace(face: number): void {
    const polygonsAndGroups = polygonsAndGroupsOf(this.#geometry);
    // Relies on the corners having been pushed, which makes the newest face the last: 24 numbers
    // make it face 24 / 4 - 1 = 5. Each piece of a tracked face is tracked.
    if (this.#isTracked[face] === 1) this.tracked.push(this.faces.length / 4 - 1);
    // Once a quad is written this stays false, whatever follows.
    this.hasOnlyTriangles &&= this.faces.at(this.faces.length - 1) < 0;
    if (this.#geometry.areFaceTexturesUsed()) this.slots.push(this.#geometry.getFaceTextures()?.[face] ?? 0);
    // Pieces keep the polygon number of their face, so together they still count as one polygon.
    this.polygonsAndGroups.push(polygonsAndGroups[face * 2]);
    this.polygonsAndGroups.push(polygonsAndGroups[face * 2 + 1]);
  }
}

/**
 * Makes faces use the vertices that lie on their sides. Answers what became of the tracked faces. A cancelled run
 * changes nothing.
 */
export async function cutFacesAtSides(
  geometry: Geometry,
  sides: SidePoints,
  trackedFaces: Ids = [],
  operation?: LongOperation,
): Promise<{ cutFaces: number; tracked: number[] }> {
  const result = new CutFaces(geometry, sides, trackedFaces);
  const addFaces = (first: number, end: number) => {
    for (let face = first; face < end; face++) result.add(face);
  };
  // Nothing has been written to the geometry yet, so the old face indices still hold.
  if (!(await runInSlices(geometry.getFaceAmount(), SLICE, addFaces, operation))) {
    return { cutFaces: 0, tracked: Array.from(trackedFaces) };
  }
  geometry.setFaces(result.faces.finish());
  geometry._hasOnlyTriangles = result.hasOnlyTriangles;
  if (geometry.areFaceUVsUsed()) geometry.setFaceUVs(result.uvs.finish());
  if (geometry.areFaceTexturesUsed()) geometry.setFaceTextures(result.slots.finish());
  geometry.setFacePolygonsAndGroups(result.polygonsAndGroups.finish());
  return { cutFaces: result.cutFaces, tracked: result.tracked };
}
