import { Vector2, Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import { signedAngle2d } from '../mesh/triangleIntersections';
import { falloff, SculptBaseBrush, SPACING } from './baseBrush';
import { type BrushTraits, DeformingBrush } from './deformingBrush';
import { mirrorIn, type Picking } from './picking';
import { MASK, paintOf, scatterTriples } from './vertexLists';

/** In pixels: nearer to its centre the pointer's angle says little. */
const LEAST_TWIST_ARM = 30;

const GRABBING: BrushTraits = { proxies: 'never', refines: true, culls: false, usesAlpha: false, relaxes: false };

const position = new Vector3();
const arm = new Vector2();
const lastArm = new Vector2();

/** The pickings that hold something after the press; the mirrored one gets the radius of the other. */
function listHolding(picking: Picking, mirrored: Picking | undefined): Picking[] {
  mirrored?.setLocalRadius2(picking.getLocalRadius2());
  return mirrored?.getMesh() ? [picking, mirrored] : [picking];
}

/** Pulls the surface along behind the pointer, at the depth where it was grabbed. */
export class SculptDrag extends DeformingBrush {
  protected override readonly grabs = true;
  protected readonly traits: BrushTraits = { ...GRABBING, relaxes: true };
  readonly _dragDir = new Vector3();
  readonly _dragDirSym = new Vector3();

  override sculptStroke(): void {
    const { _picking: picking } = this._main;
    const { mirrored } = this;
    if (!picking.getMesh()) return;
    if (mirrored) {
      mirrored._mesh = this.getMesh();
      mirrored.setIntersectionPoint(mirrorIn(this.geometry, picking.getIntersectionPoint().clone()));
    }
    const [x, y, distance] = this.measurePointerMove();
    const stamps = Math.max(1, Math.floor(distance / (SPACING * this.getScreenRadius())));
    for (let stamp = 0; stamp < stamps; stamp++) {
      this.makeStroke(
        this._lastMouseX + (x * stamp) / stamps,
        this._lastMouseY + (y * stamp) / stamps,
        picking,
        mirrored,
      );
    }
    this.advanceToPointer();
  }

  /** Moves the grabbed point onto the ray under the pixel. */
  updateDragDir(picking: Picking, x: number, y: number): void {
    const grabbed = picking.getIntersectionPoint();
    const moved = picking.followPointerRay(this.getMesh(), x, y, grabbed);
    this.#directionOf(picking).subVectors(moved, grabbed);
    picking.setIntersectionPoint(moved);
    picking.updateLocalAndWorldRadius2();
  }

  protected override pickAt(x: number, y: number, picking: Picking, radius2?: number): boolean {
    this.updateDragDir(picking, x, y);
    picking.setLocalRadius2(radius2 ?? picking.getLocalRadius2());
    picking.pickVerticesInSphere(picking.getLocalRadius2());
    return true;
  }

  protected deform(vertices: Uint32Array, picking: Picking): void {
    const direction = this.#directionOf(picking);
    this.displace(vertices, picking.getIntersectionPoint(), picking, (moved, weight) => {
      moved.addScaledVector(direction, weight);
    });
  }

  #directionOf(picking: Picking): Vector3 {
    return picking._xSym ? this._dragDirSym : this._dragDir;
  }
}

/** Turns what was pressed about the line of sight, the way the pointer circles it. */
export class SculptTwist extends DeformingBrush {
  protected override readonly grabs = true;
  protected readonly traits: BrushTraits = { ...GRABBING, culls: true };
  /** On the screen. */
  readonly #center = new Vector2();
  #angle = 0;

  override startSculpt(): void {
    this.#center.set(this._main._mouseX, this._main._mouseY);
  }

  override sculptStroke(): void {
    arm.set(this._main._mouseX, this._main._mouseY).sub(this.#center);
    lastArm.set(this._lastMouseX, this._lastMouseY).sub(this.#center);
    this.advanceToPointer();
    if (arm.length() >= LEAST_TWIST_ARM) this.twist(signedAngle2d(arm, lastArm));
  }

  /** By an angle that is counter-clockwise for the viewer. */
  twist(angle: number): void {
    if (angle === 0) return;
    this.#angle = angle;
    for (const picking of listHolding(this._main._picking, this.mirrored)) {
      picking.pickVerticesInSphere(picking.getLocalRadius2());
      this.stroke(picking);
    }
  }

  protected deform(vertices: Uint32Array, picking: Picking): void {
    const center = picking.getIntersectionPoint();
    // The eye looks into the scene, and a mirror image turns the other way.
    const angle = picking._xSym ? this.#angle : -this.#angle;
    this.displace(vertices, center, picking, (moved, weight) => {
      moved
        .sub(center)
        .applyAxisAngle(picking.getEyeDirection(), weight * angle)
        .add(center);
    });
  }
}

/** What one side of the move brush took hold of at the press. */
interface MoveData {
  picking: Picking;
  center: Vector3;
  normal: Vector3;
  /** Where the picked vertices were. */
  vProxy: Float64Array;
}

/** Moves what was pressed as a whole: every update starts from the shape at the press. */
export class SculptMove extends SculptBaseBrush {
  protected override readonly grabs = true;
  /** Takes only what is joined to the pressed face. */
  _topoCheck = false;
  #held: MoveData[] = [];

  override startSculpt(): void {
    this.#held = listHolding(this._main._picking, this.mirrored).map((picking) => this.initMoveData(picking));
  }

  initMoveData(picking: Picking): MoveData {
    const radius2 = picking.getLocalRadius2();
    const vertices = this._topoCheck
      ? picking.pickVerticesInSphereTopological(radius2)
      : picking.pickVerticesInSphere(radius2);
    const [center, normal] = [picking.getIntersectionPoint().clone(), picking.getPickedNormal().clone()];
    return { picking, center, normal, vProxy: this.getStrokeVerticesCoordinatesSnapshot(vertices) };
  }

  override sculptStroke(): void {
    for (const { picking } of this.#held) this.journal.rememberVertices(picking.getPickedVertices());
    for (const data of this.#held) this.copyVerticesProxy(data);
    for (const { picking } of this.#held) this.stroke(picking);
  }

  copyVerticesProxy({ picking, vProxy }: MoveData): void {
    scatterTriples(vProxy, picking.getPickedVertices(), this.geometry.getVertices());
  }

  stroke(picking: Picking): void {
    const data = this.#held.find((held) => held.picking === picking);
    if (data) this.change(picking.getPickedVertices(), () => this.move(data, this.updateMoveDir(data)));
  }

  /** With the pointer, or with the negative setting along the normal: outwards to the right, inwards to the left. */
  updateMoveDir({ picking, center, normal }: MoveData): Vector3 {
    const [x, , distance] = this.measurePointerMove();
    if (distance === 0) return new Vector3();
    const way = picking.followPointerRay(this.getMesh(), this._main._mouseX, this._main._mouseY, center).sub(center);
    if (!this._negative) return way.multiplyScalar(this._intensity);
    return normal.clone().multiplyScalar(way.length() * this._intensity * (x < 0 ? -1 : 1));
  }

  move({ picking, center, vProxy }: MoveData, direction: Vector3): void {
    const vertices = picking.getPickedVertices();
    const positions = this.geometry.getVertices();
    const { materials } = paintOf(this.geometry);
    const radius = picking.getLocalRadius();
    for (let index = 0; index < vertices.length; index++) {
      const at = vertices[index] * 3;
      const weight = falloff(position.fromArray(vProxy, index * 3).distanceTo(center) / radius) * materials[at + MASK];
      position.fromArray(positions, at).addScaledVector(direction, weight).toArray(positions, at);
    }
  }
}

const brushes = { SculptDrag, SculptTwist, SculptMove };

declare module '../base/namespace' {
  interface KernelMembers extends Readonly<typeof brushes> {}
}

Object.assign(THREEkv, brushes);
