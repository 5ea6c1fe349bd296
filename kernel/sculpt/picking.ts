/*
 * Casts the pixel under the pointer into a mesh's own frame, finds the nearest drawn face there,
 * and from that hit derives the brush's radius, the vertices in its sphere and the weight of its
 * alpha stamp. A ray is first built in `near` and `far`, then copied, mirrored if need be, into
 * `start` and `second`, from which the eye direction follows. A mesh has to be set, usually by a
 * hit, before vertices can be picked, and the picked normal has to be computed before the stamp is
 * turned. The vectors below are shared by all instances, so their contents last only until the
 * next call that uses them.
 */
import { Matrix4, Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import type { Geometry, Mesh } from '../geometry/contracts';
import { cornerCountOf, NUMBERS_PER_FACE } from '../geometry/layout';
import { intersectionRayTriangle, mirrorPoint } from '../mesh/triangleIntersections';
import { isFreeFace, keepDrawnFaces, keepFreeFaces } from '../scene/partTree';
import { ALPHAS, type AlphaStamp, addAlpha, onLoadAlphaBrushImage } from './alphaStamps';
import type { SculptScene } from './sculptScene';
import { SculptUtils } from './sculptUtils';
import { keepInsideSphere } from './vertexLists';

/** A stamp keeps its direction when the hit has moved less than this share of its way along the surface. */
const LEAST_SIDEWAYS = 1e-6;

const near = new Vector3();
const far = new Vector3();
/**
 * The ray as it was really cast, after any mirroring. `intersectionMouseMeshes` still reads
 * `start` after a cast to measure how far away the hit is.
 */
const start = new Vector3();
const second = new Vector3();
const unprojected = new Vector3();
const projected = new Vector3();
const scratch = new Vector3();
const across = new Vector3();
const corners = [new Vector3(), new Vector3(), new Vector3(), new Vector3()];
const toLocal = new Matrix4();

/** How far along the ray the face is hit; negative when it is missed. */
function hitFace(geometry: Geometry, face: number, origin: Vector3, direction: Vector3): number {
  const faces = geometry.getFaces();
  const count = cornerCountOf(faces, face);
  for (let corner = 0; corner < count; corner++) {
    corners[corner].fromArray(geometry.getVertices(), faces[face * NUMBERS_PER_FACE + corner] * 3);
  }
  // A face with four corners is split along the line from corner 0 to corner 2, and its second
  // half is tried only when the first is missed. For a triangle the fourth vector keeps an older
  // face's corner, which is not read.
  const distance = intersectionRayTriangle(origin, direction, corners[0], corners[1], corners[2]);
  return distance >= 0 || count === 3
    ? distance
    : intersectionRayTriangle(origin, direction, corners[0], corners[2], corners[3]);
}

/** The point's image in the geometry's plane of symmetry, in place. */
export function mirrorIn({ _transformData: data }: Geometry, point: Vector3): Vector3 {
  return mirrorPoint(point, data._symmetryPlaneOrigin, data._symmetryPlaneNormal);
}

/** Where the pointer meets the sculpted mesh and what the brush reaches there, all in the mesh's own frame. */
export class Picking {
  static readonly ALPHAS = ALPHAS;
  static readonly addAlpha = addAlpha;
  static readonly onLoadAlphaBrushImage = onLoadAlphaBrushImage;

  _mesh: Mesh | undefined;
  _pickedFace = -1;
  _interPoint = new Vector3();
  readonly _eyeDir = new Vector3();
  readonly _pickedNormal = new Vector3();
  _rLocal2 = 0;
  _rWorld2 = 0;
  _pickedVertices: Uint32Array = new Uint32Array(0);
  /**
   * Null or undefined means no stamp, and `getAlpha` then answers 1 everywhere.
   */
  _alpha: AlphaStamp | null | undefined;
  readonly _alphaOrigin = new Vector3();
  /** Half the side of the stamp's square. */
  _alphaSide = 0;
  /** Into the stamp's frame: x across the stroke, y along it. */
  readonly _alphaLookAt = new Matrix4();
  /**
   * Kept from stamp to stamp, so that a pointer at rest does not turn the stamp.
   */
  readonly #strokeDirection = new Vector3();

  /** The mirrored picking casts the image of every ray. */
  constructor(
    readonly _main: SculptScene,
    readonly _xSym = false,
  ) {}

  /**
   * These hand out the live objects and not copies, so a caller that needs a value beyond the next
   * pick has to clone it.
   */
  getMesh = (): Mesh | undefined => this._mesh;
  getPickedFace = (): number => this._pickedFace;
  getPickedVertices = (): Uint32Array => this._pickedVertices;
  getPickedNormal = (): Vector3 => this._pickedNormal;
  getIntersectionPoint = (): Vector3 => this._interPoint;
  getEyeDirection = (): Vector3 => this._eyeDir;
  getLocalRadius2 = (): number => this._rLocal2;
  getLocalRadius = (): number => Math.sqrt(this._rLocal2);
  getWorldRadius2 = (): number => this._rWorld2;
  getWorldRadius = (): number => Math.sqrt(this._rWorld2);

  setIntersectionPoint(point: Vector3): void {
    // Keeps the given vector itself. The next hit writes into it, so the caller must not go on
    // using it as its own.
    this._interPoint = point;
  }

  setLocalRadius2(radius2: number): void {
    this._rLocal2 = radius2;
  }

  intersectionMouseMeshes(meshes = this._main._meshes, x = this._main._mouseX, y = this._main._mouseY): boolean {
    let nearest: Mesh | undefined;
    let least = Number.POSITIVE_INFINITY;
    for (const mesh of meshes) {
      if (!this.intersectionMouseMesh(mesh, x, y) || start.distanceTo(this._interPoint) >= least) continue;
      least = start.distanceTo(this._interPoint);
      nearest = mesh;
    }
    // Matters for an empty list, where no cast has cleared the previous hit.
    if (!nearest) this.#miss();
    // Each cast overwrites the last one's result. If a farther mesh was hit after the nearest, or
    // a later one was missed, the state no longer belongs to the nearest, and it is cast once
    // more.
    return nearest !== undefined && (this._mesh === nearest || this.intersectionMouseMesh(nearest, x, y));
  }

  intersectionMouseMesh(mesh = this._main._mesh, x = this._main._mouseX, y = this._main._mouseY): boolean {
    if (!mesh) return this.#miss();
    this.#findPointerRay(mesh, x, y);
    return this.intersectionRayMesh(mesh, near, far);
  }

  intersectionRayMesh(mesh: Mesh, from: Vector3, through: Vector3): boolean {
    const { geometry } = mesh;
    this.#aim(geometry, from, through);
    // Clearing first lets a face index below 0 after the loop mean that nothing was hit.
    this.#miss();
    let least = Number.POSITIVE_INFINITY;
    for (const face of keepDrawnFaces(geometry, geometry._octree.intersectRay(start, second))) {
      const distance = hitFace(geometry, face, start, this._eyeDir);
      // Written as a negation so that NaN is rejected along with misses and farther faces.
      if (!(distance >= 0 && distance < least)) continue;
      least = distance;
      this._pickedFace = face;
    }
    if (this._pickedFace < 0) return false;
    // Checked only for the nearest face: one that is not free blocks the ray instead of letting it
    // through to a free face behind.
    if (!isFreeFace(geometry, this._pickedFace)) return this.#miss();
    this._mesh = mesh;
    this._interPoint.copy(start).addScaledVector(this._eyeDir, least);
    this.updateLocalAndWorldRadius2();
    return true;
  }

  /** Looks along the ray under a pixel, and answers the point of that ray which is nearest to the given one. */
  followPointerRay(mesh: Mesh, x: number, y: number, point: Vector3): Vector3 {
    this.#findPointerRay(mesh, x, y);
    this.#aim(mesh.geometry, near, far);
    // The dot product is the point's distance along the unit direction. From a start at (0, 0, 0)
    // looking along (0, 0, 1), the point (3, 0, 5) gives (0, 0, 5). The answer is a new vector,
    // and the stored hit stays as it was.
    return start.clone().addScaledVector(this._eyeDir, scratch.subVectors(point, start).dot(this._eyeDir));
  }

  pickVerticesInSphere(radius2: number): Uint32Array {
    const geometry = this.#geometry();
    const { _octree: octree, _vertexData: vertexData } = geometry;
    const faces = octree.intersectSphere(this._interPoint, radius2, octree._leavesUpdate);
    this._pickedVertices = keepInsideSphere(
      geometry,
      vertexData.getVerticesFromFaces(keepFreeFaces(geometry, faces)),
      this._interPoint,
      radius2,
    );
    // A fresh number makes all earlier marks stale at once, so the flags never need to be cleared.
    const mark = ++SculptUtils.SCULPT_FLAG;
    for (const vertex of this._pickedVertices) vertexData._vertSculptFlags[vertex] = mark;
    return this._pickedVertices;
  }

  /** Only what is joined to the picked face within the sphere. */
  pickVerticesInSphereTopological(radius2: number): Uint32Array {
    const geometry = this.#geometry();
    const flags = geometry._vertexData._vertSculptFlags;
    const mark = ++SculptUtils.SCULPT_FLAG;
    const found: number[] = [];
    const isNewInside = (vertex: number) => {
      if (flags[vertex] === mark) return false;
      // Marked before the distance is tested, so a vertex outside the sphere is also looked at
      // just once.
      flags[vertex] = mark;
      return scratch.fromArray(geometry.getVertices(), vertex * 3).distanceToSquared(this._interPoint) <= radius2;
    };
    // Grows ring by ring from one corner of the picked face. Vertices outside the sphere do not
    // enter the next front, so the growth ends when a ring brings nothing new inside. Without a
    // picked face the front is empty and so is the result.
    for (let front: Uint32Array = this.getPickedCorners().subarray(0, 1); front.length > 0; ) {
      front = geometry._dynamicData.expandsVertices(front, 1).filter(isNewInside);
      for (const vertex of front) found.push(vertex);
    }
    this._pickedVertices = Uint32Array.from(found);
    return this._pickedVertices;
  }

  getPickedCorners(): Uint32Array {
    return this.#geometry()._vertexData.getVerticesFromFaces(this._pickedFace < 0 ? [] : [this._pickedFace]);
  }

  /** The nearer a corner of the picked face, the more its normal counts. */
  computePickedNormal(): Vector3 | undefined {
    if (!this._mesh || this._pickedFace < 0) return undefined;
    const { geometry } = this._mesh;
    const normal = this._pickedNormal.set(0, 0, 0);
    for (const vertex of this.getPickedCorners()) {
      const distance = scratch.fromArray(geometry.getVertices(), vertex * 3).distanceTo(this._interPoint);
      scratch.fromArray(geometry.getVertexNormals(), vertex * 3);
      // A hit exactly on a corner takes that corner's normal alone, since the weight 1 / distance
      // would be infinite. Otherwise corners at distances 1 and 2 count 1 and 0.5.
      if (distance === 0) return normal.copy(scratch).normalize();
      normal.addScaledVector(scratch, 1 / distance);
    }
    return normal.normalize();
  }

  /** The squared length of the brush's pixels at the depth of the hit. */
  computeWorldRadius2(): number {
    if (!this._mesh) return 0;
    const point = scratch.copy(this._interPoint).applyMatrix4(this._mesh.matrixWorld);
    const { x, y, z } = this.project(point);
    // A view's pixels are stretched over the whole area.
    const pixels = this._main._sculpt.getCurrentTool().getScreenRadius() / this._main._view.width;
    // Shifts the point sideways by the brush's pixels at an unchanged depth and measures the gap
    // in the world.
    return point.distanceToSquared(this.unproject(x + pixels, y, z));
  }

  updateLocalAndWorldRadius2(): void {
    if (!this._mesh) return;
    this._rWorld2 = this.computeWorldRadius2();
    this._rLocal2 = this._rWorld2;
  }

  /** The next call reuses the answer. */
  unproject(x: number, y: number, depth = 0.5): Vector3 {
    const { width, height } = this._main._viewport;
    // Pixels become the range from -1 to 1, with y turned upwards: in an area of 800 by 600, (200,
    // 150) becomes (-0.5, 0.5). The depth is taken in the form in which `project` returns it.
    return unprojected.set((x / width) * 2 - 1, (-y / height) * 2 + 1, depth).unproject(this._main._view.camera);
  }

  /** The next call reuses the answer. */
  project(point: Vector3): Vector3 {
    const { width, height } = this._main._viewport;
    const { x, y, z } = projected.copy(point).project(this._main._view.camera);
    return projected.set(((x + 1) * width) / 2, ((1 - y) * height) / 2, z);
  }

  setIdAlpha(name: string): void {
    this._alpha = ALPHAS[name];
  }

  initAlpha(): void {
    this.computePickedNormal();
    this.updateAlpha(false);
  }

  /** Turns the stamp the way that the hit has moved along the surface. */
  updateAlpha(keepOrigin: boolean): void {
    const normal = this._pickedNormal;
    const along = this.#strokeDirection;
    // Half the side of the square inscribed in the brush's circle: at radius 2 it is about 1.414,
    // which puts the corners at distance 2.
    this._alphaSide = this.getLocalRadius() * Math.SQRT1_2;
    // Normalized before the projection, so the length left over is the share of the move that runs
    // along the surface. It has to be measured before the origin is moved to the hit.
    scratch.subVectors(this._interPoint, this._alphaOrigin).normalize().projectOnPlane(normal);
    if (scratch.length() > LEAST_SIDEWAYS) along.copy(scratch);
    // The kept direction is laid into the current normal's plane again. When nothing is left of
    // it, as before the first move, one is made from the normal: (0, 0, 1) gives (0, 1, 0) x (0,
    // 0, 1) = (1, 0, 0).
    if (!(along.projectOnPlane(normal).length() > LEAST_SIDEWAYS))
      along.set(normal.y, normal.z, -normal.x).cross(normal);
    along.normalize();
    if (!keepOrigin) this._alphaOrigin.copy(this._interPoint);
    this._alphaLookAt.makeBasis(across.crossVectors(normal, along), along, scratch.copy(normal).negate());
    // The basis maps the stamp's frame to the mesh's; `getAlpha` needs the inverse.
    this._alphaLookAt.setPosition(this._alphaOrigin).invert();
  }

  /** The stamp's weight at a point, from 0 to 1. */
  getAlpha(x: number, y: number, z: number): number {
    const stamp = this._alpha;
    if (!stamp) return 1;
    const m = this._alphaLookAt.elements;
    // Rows one and two of the column-major matrix give the place across and along the stroke, in
    // half sides. The negative side flips the image for the mirrored picking.
    const a =
      (stamp._ratioY * (m[0] * x + m[4] * y + m[8] * z + m[12])) / (this._xSym ? -this._alphaSide : this._alphaSide);
    const b = (stamp._ratioX * (m[1] * x + m[5] * y + m[9] * z + m[13])) / this._alphaSide;
    // Outside the square the weight is 0, and the negation gives the same for NaN, as from a side
    // of 0.
    if (!(Math.abs(a) <= 1 && Math.abs(b) <= 1)) return 0;
    // At a = -1 the product is the full width, one past the last column, hence the limit.
    const column = Math.min(Math.floor((0.5 - 0.5 * a) * stamp._width), stamp._width - 1);
    const row = Math.min(Math.floor((0.5 - 0.5 * b) * stamp._height), stamp._height - 1);
    return stamp._texture[row * stamp._width + column] / 255;
  }

  #geometry(): Geometry {
    if (!this._mesh) throw new Error('Vertices cannot be picked before a mesh was hit.');
    return this._mesh.geometry;
  }

  #findPointerRay(mesh: Mesh, pixelX: number, pixelY: number): void {
    const { x, y } = this._main._viewport.calculateOffset(pixelX, pixelY);
    toLocal.copy(mesh.matrixWorld).invert();
    // Copied at once, because the next `unproject` overwrites the vector it answered.
    near.copy(this.unproject(x, y, 0)).applyMatrix4(toLocal);
    far.copy(this.unproject(x, y, 0.5)).applyMatrix4(toLocal);
  }

  #aim(geometry: Geometry, from: Vector3, through: Vector3): void {
    start.copy(from);
    second.copy(through);
    // Mirrors the copies, so `near` and `far` keep the unmirrored ray.
    if (this._xSym) for (const point of [start, second]) mirrorIn(geometry, point);
    this._eyeDir.subVectors(second, start).normalize();
  }

  /**
   * The hit point, normal and vertices keep their old values; the missing mesh is what tells that
   * they are stale.
   */
  #miss(): false {
    this._mesh = undefined;
    this._pickedFace = -1;
    this._rLocal2 = 0;
    return false;
  }
}

declare module '../base/namespace' {
  interface KernelMembers {
    Picking: typeof Picking;
  }
}

THREEkv.Picking = Picking;
