import { MathUtils, Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import { IndexedFace, IndexedShape } from '../geometry/instanced/indexedShape';

/** What a spiral asks of the curve that guides it. */
interface GuidePath {
  /** The tangent at a share of the curve's length. */
  getTangentAt(share: number): Vector3;
}

const axis = new Vector3();

/** The axis that a direction follows least; of equals the later. */
function leastAxisOf({ x, y, z }: Vector3): Vector3 {
  const sizes = [Math.abs(x), Math.abs(y), Math.abs(z)];
  return new Vector3().setComponent(sizes.lastIndexOf(Math.min(...sizes)), 1);
}

/** Frames that are carried along an open path without twist, one per ring. */
class FrenetFrames {
  readonly tangents: Vector3[] = [];
  readonly normals: Vector3[] = [];
  readonly binormals: Vector3[] = [];

  constructor(path: GuidePath, segments: number) {
    for (let ring = 0; ring <= segments; ring++) {
      const tangent = path
        .getTangentAt(ring / segments)
        .clone()
        .normalize();
      const normal =
        ring === 0 ? firstNormal(tangent) : carry(this.normals[ring - 1], this.tangents[ring - 1], tangent);
      this.tangents.push(tangent);
      this.normals.push(normal);
      this.binormals.push(tangent.clone().cross(normal));
    }
  }
}

function firstNormal(tangent: Vector3): Vector3 {
  return tangent.clone().cross(axis.crossVectors(tangent, leastAxisOf(tangent)).normalize());
}

function carry(normal: Vector3, from: Vector3, to: Vector3): Vector3 {
  if (axis.crossVectors(from, to).length() <= Number.EPSILON) return normal.clone();
  return normal.clone().applyAxisAngle(axis.normalize(), Math.acos(MathUtils.clamp(from.dot(to), -1, 1)));
}

const between = (bottom: number, top: number, share: number) => bottom + (top - bottom) * share;

/** A tube along a helix whose radius and thickness change evenly from the bottom end to the top end. */
export class SpiralGeometry extends IndexedShape {
  static readonly FrenetFrames = FrenetFrames;

  readonly type = 'SpiralGeometry';
  readonly parameters;
  readonly tangents: Vector3[];
  readonly normals: Vector3[];
  readonly binormals: Vector3[];

  /** A number that is 0 or missing takes its default. */
  constructor(
    path: GuidePath,
    segments?: number,
    topradius?: number,
    bottomradius?: number,
    topthickness?: number,
    bottomthickness?: number,
    radialSegments?: number,
    height?: number,
    rotationAmount?: number,
  ) {
    super();
    this.parameters = {
      path,
      segments,
      topradius,
      bottomradius,
      radialSegments,
      rotationAmount,
      topthickness,
      bottomthickness,
      height,
    };
    const steps = segments || 64;
    const corners = radialSegments || 8;
    const frames = new FrenetFrames(path, steps);
    this.tangents = frames.tangents;
    this.normals = frames.normals;
    this.binormals = frames.binormals;
    for (let ring = 0; ring <= steps; ring++) {
      const share = ring / steps;
      const radius = between(bottomradius || 40, topradius || 40, share);
      const centre = SpiralGeometry.getPoint(share, radius, height || 0.5, rotationAmount || 0.5);
      this.#addRing(ring, centre, between(bottomthickness || 40, topthickness || 40, share), corners);
    }
    this.#addWalls(steps, corners);
    this.#addCaps(corners);
    this.computeFaceNormals();
    this.computeVertexNormals();
  }

  /** The centre of the tube at a share of its way; it makes one turn per 100 × `rotationAmount` of height. */
  static getPoint(fraction: number, radius: number, height: number, rotationAmount: number): Vector3 {
    const angle = (2 * Math.PI * fraction * height) / (100 * rotationAmount);
    return new Vector3(radius * Math.cos(angle), height * fraction, radius * Math.sin(angle));
  }

  #addRing(ring: number, centre: Vector3, thickness: number, corners: number): void {
    for (let corner = 0; corner < corners; corner++) {
      const angle = (2 * Math.PI * corner) / corners;
      const vertex = centre.clone().addScaledVector(this.normals[ring], -thickness * Math.cos(angle));
      this.vertices.push(vertex.addScaledVector(this.binormals[ring], thickness * Math.sin(angle)));
    }
  }

  #addWalls(steps: number, corners: number): void {
    const strips = corners < 3 ? 1 : corners;
    for (let first = 0; first < steps * corners; first += corners) {
      for (let corner = 0; corner < strips; corner++) {
        const a = first + corner;
        const d = first + ((corner + 1) % corners);
        this.faces.push(new IndexedFace(a, a + corners, d), new IndexedFace(a + corners, d + corners, d));
      }
    }
  }

  #addCaps(corners: number): void {
    const last = this.vertices.length - 1;
    for (let corner = 1; corner < corners - 1; corner++) this.faces.push(new IndexedFace(corner, corner + 1, 0));
    for (let back = 1; back < corners - 1; back++) this.faces.push(new IndexedFace(last - back, last - back - 1, last));
  }
}

declare module '../base/namespace' {
  interface KernelMembers {
    SpiralGeometry: typeof SpiralGeometry;
  }
}

THREEkv.SpiralGeometry = SpiralGeometry;
