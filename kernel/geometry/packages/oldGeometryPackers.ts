/*
 * Reads geometry stored in earlier layouts into the Geometry and ProfileGeometry used now. Each
 * class replaces those unpacking steps of GeometryPackerV5 in which its layout differs and
 * inherits the rest. Vertices are read first, because faces, edges, splines and arcs refer to them
 * by index. Where a layout lacks something the present classes need, such as the middle vertex of
 * an arc or colours per vertex, it is worked out here from the stored numbers.
 */
import type { Vector3 } from 'three';
import { Geometry } from '../geometry';
import { arcPointsFromCenterStartAndEndPoint } from '../sketch/arcPoints';
import { ProfileArc, ProfileVertex } from '../sketch/profileElements';
import { ProfileGeometry } from '../sketch/profileGeometry';
import { type AnyGeometry, GeometryPackerV5 } from './geometryPackerV5';
import { type LoadedObjectPackage, readNumbers } from './objectPackage';
import {
  readProfileArcs,
  readProfileEdges,
  readProfileSplines,
  readProfileVertices,
  readSmoothness,
} from './readProfile';
import { readFaceData, readVertices } from './readTopology';

/**
 * Smoothness, two vertex ids, then centre, start and end with three coordinates each, and the flip
 * flag: 1 + 2 + 9 + 1.
 */
const ARC_VALUES = 13;
/**
 * Four corners, a polygon, a part and three colour numbers.
 */
const OLDEST_FACE_VALUES = 9;

export class GeometryPackerV4 extends GeometryPackerV5 {
  override currentPackerName = 'GeometryPackerV4';

  protected override unpackProfile(source: LoadedObjectPackage): ProfileGeometry {
    const geometry = new ProfileGeometry();
    readProfileVertices(geometry, source);
    readProfileEdges(geometry, source);
    readProfileSplines(geometry, source, true);
    readProfileArcs(geometry, source, false);
    return geometry;
  }
}

/** Arcs of this version know their ends and their circle, but no vertex between. */
export class GeometryPackerV3 extends GeometryPackerV5 {
  override currentPackerName = 'GeometryPackerV3';

  protected override unpackMesh(source: LoadedObjectPackage): Geometry {
    const geometry = new Geometry();
    readVertices(geometry, source, false);
    readFaceData(geometry, source);
    return geometry;
  }

  protected override unpackProfile(source: LoadedObjectPackage): ProfileGeometry {
    const geometry = new ProfileGeometry();
    readProfileVertices(geometry, source);
    readProfileEdges(geometry, source);
    readProfileSplines(geometry, source, false);
    const values = readNumbers(source, 'arcs') ?? [];
    // A length that is no multiple of 13 cannot be split into arcs; the vertices, edges and
    // splines already read are kept.
    if (values.length % ARC_VALUES !== 0) return geometry;
    for (let at = 0; at < values.length; at += ARC_VALUES) {
      this.#addArc(
        geometry,
        Array.from({ length: ARC_VALUES }, (_, place) => values[at + place]),
      );
    }
    return geometry;
  }

  protected override unpackAnimations(): void {}

  #addArc(geometry: ProfileGeometry, values: number[]): void {
    const vertices = geometry.getVertices();
    const [smoothness, start, end] = values;
    // An arc whose end names no vertex is left out.
    if (!vertices[start] || !vertices[end]) return;
    const arc = new ProfileArc();
    arc._ID = geometry.getArcAmount();
    arc.smoothness = Math.round(readSmoothness(smoothness, arc.smoothness));
    arc._center.fromArray(values, 3);
    arc._v0.fromArray(values, 6);
    arc._v1.fromArray(values, 9);
    arc._flipped = values[12] === 1;
    // The arc is passed along too, so its smoothness and flip flag have to be set before.
    const points = arcPointsFromCenterStartAndEndPoint(arc._center, arc._v0, arc._v1, arc);
    const middle = points[Math.ceil(points.length / 2)];
    // The sum is finite only if all three coordinates are. Checking before the vertex is added
    // keeps a refused arc from leaving a stray one.
    if (!Number.isFinite(middle.x + middle.y + middle.z)) return;
    // Appending leaves the ids of earlier vertices alone: after four corners the new one gets id
    // 4.
    const between = this.#addVertex(vertices, middle);
    arc.vertexIds = [start, between._ID, end];
    geometry.getArcs().push(arc);
  }

  #addVertex(vertices: ProfileVertex[], { x, y, z }: Vector3): ProfileVertex {
    const vertex = new ProfileVertex(x, y, z);
    vertex._ID = vertices.length;
    vertices.push(vertex);
    return vertex;
  }
}

/** Reads the first two versions with profiles, which had no arcs yet. */
export class GeometryPackerOldProfiles extends GeometryPackerV5 {
  override currentPackerName = 'GeometryPackerOldProfiles';

  protected override unpackProfile(source: LoadedObjectPackage): ProfileGeometry {
    const geometry = new ProfileGeometry();
    readProfileVertices(geometry, source);
    readProfileEdges(geometry, source);
    readProfileSplines(geometry, source, false);
    return geometry;
  }

  protected override unpackAnimations(): void {}
}

/** Reads the oldest meshes: one record per face with its corners, polygon, part and colour. */
export class GeometryPackerOldVersion extends GeometryPackerV5 {
  override currentPackerName = 'GeometryPackerOldVersion';

  override unpack(source: LoadedObjectPackage): AnyGeometry {
    this.startUnpacking(source);
    const records = readNumbers(source, 'faces') ?? [];
    const count = Math.floor(records.length / OLDEST_FACE_VALUES);
    // Collects the same places of every complete record: for two faces, pick(4, 6) takes places 4,
    // 5, 13 and 14.
    const pick = (from: number, to: number) =>
      Array.from({ length: count }, (_, face) =>
        Array.from({ length: to - from }, (_, place) => records[face * OLDEST_FACE_VALUES + from + place]),
      ).flat();
    const geometry = new Geometry();
    const faces = {
      faces: Int32Array.from(pick(0, 4)),
      facePolygonsAndGroups: Uint32Array.from(pick(4, 6)),
    };
    readVertices(geometry, source, false);
    readFaceData(geometry, faces);
    this.#colorVertices(geometry, pick(0, 4), pick(6, 9));
    this.unpackGroupsAndMetadata(geometry, source, 0);
    return geometry;
  }

  /**
   * A vertex shared by several faces ends with the colour of the last one; a vertex without a face
   * stays black.
   */
  #colorVertices(geometry: Geometry, corners: number[], faceColors: number[]): void {
    const colors = new Float32Array(geometry.getVertexAmount() * 3);
    for (const [at, vertex] of corners.entries()) {
      // Every face has four corners, so corner 6 belongs to face 1, whose colour lies at 3 to 5.
      const face = at >> 2;
      if (vertex >= 0) colors.set(faceColors.slice(face * 3, face * 3 + 3), vertex * 3);
    }
    geometry.setVertexColorsUsed(true);
    geometry.setVertexColors(colors);
  }
}
