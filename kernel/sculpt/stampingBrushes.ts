import { Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import { countUp } from '../base/sorting';
import type { Ids } from '../geometry/contracts';
import { type BrushTraits, DeformingBrush } from './deformingBrush';
import type { Picking } from './picking';
import { smooth, smoothTangent } from './smoothing';

/** Per stamp at full intensity: how far the surface rises, in radii, and the shares of the way to the centre. */
const RISE = 0.1;
const CREASE_PULL = 0.07;
const PINCH_PULL = 0.05;

const PLAIN: BrushTraits = { proxies: 'never', refines: true, culls: true, usesAlpha: false, relaxes: false };

const normal = new Vector3();

/** Draws the surface to its mean plane. */
export class SculptFlatten extends DeformingBrush {
  protected readonly traits: BrushTraits = { ...PLAIN, proxies: 'unlessAccumulating', usesAlpha: true };
  /** It lowers what stands above the plane. */
  override _negative = true;

  /** Moves those on one side of the plane towards it: those below, or with the negative setting those above. */
  flatten(vertices: Ids, planeNormal: Vector3, planePoint: Vector3, center: Vector3, picking: Picking): void {
    const level = planePoint.dot(planeNormal);
    const { sign, _intensity: intensity } = this;
    this.displace(vertices, center, picking, (position, weight) => {
      const height = position.dot(planeNormal) - level;
      if (height * sign < 0) position.addScaledVector(planeNormal, -height * weight * intensity);
    });
  }

  protected deform(vertices: Uint32Array, picking: Picking): void {
    const front = this.getFrontVertices(vertices, picking.getEyeDirection());
    const planeNormal = this.areaNormal(front);
    if (planeNormal)
      this.flatten(vertices, planeNormal, this.areaCenter(front), picking.getIntersectionPoint(), picking);
  }
}

/** Builds up along the picked normal; as clay it fills up to a plane a little above the surface. */
export class SculptBrush extends SculptFlatten {
  override _negative = false;

  brush(vertices: Ids, picking: Picking): void {
    const height = this._intensity * picking.getLocalRadius() * RISE * this.sign;
    const direction = picking.getPickedNormal();
    this.displace(vertices, picking.getIntersectionPoint(), picking, (position, weight) => {
      position.addScaledVector(direction, weight * height);
    });
  }

  protected override deform(vertices: Uint32Array, picking: Picking): void {
    if (this._clay) this.#addClay(vertices, picking);
    else this.brush(vertices, picking);
  }

  #addClay(vertices: Uint32Array, picking: Picking): void {
    const front = this.getFrontVertices(vertices, picking.getEyeDirection());
    const planeNormal = this.areaNormal(front);
    if (!planeNormal) return;
    const hit = picking.getIntersectionPoint();
    const planePoint = this._lockPosition ? hit.clone() : this.areaCenter(front);
    planePoint.addScaledVector(planeNormal, RISE * picking.getLocalRadius() * this.sign);
    this.flatten(vertices, planeNormal, planePoint, this._lockPosition ? planePoint : hit, picking);
  }
}

/** Moves every vertex along its own normal. */
export class SculptInflate extends DeformingBrush {
  protected readonly traits: BrushTraits = { ...PLAIN, proxies: 'always', usesAlpha: true, relaxes: true };

  protected deform(vertices: Uint32Array, picking: Picking): void {
    const height = this._intensity * picking.getLocalRadius() * RISE * this.sign;
    const normals = this.geometry.getVertexNormals();
    this.displace(vertices, picking.getIntersectionPoint(), picking, (position, weight, _, vertex) => {
      position.addScaledVector(normal.fromArray(normals, vertex * 3).normalize(), weight * height);
    });
  }
}

/** Draws the surface together into a narrow ridge or groove. */
export class SculptCrease extends DeformingBrush {
  protected readonly traits: BrushTraits = { ...PLAIN, proxies: 'always' };

  protected deform(vertices: Uint32Array, picking: Picking): void {
    const pull = CREASE_PULL * this._intensity;
    const push = pull * picking.getLocalRadius() * this.sign;
    const direction = picking.getPickedNormal();
    this.displace(vertices, picking.getIntersectionPoint(), picking, (position, weight, toCenter) => {
      position.addScaledVector(toCenter, weight * pull).addScaledVector(direction, weight ** 5 * push);
    });
  }
}

export class SculptPinch extends DeformingBrush {
  protected readonly traits = PLAIN;

  protected deform(vertices: Uint32Array, picking: Picking): void {
    const pull = PINCH_PULL * this._intensity * this.sign;
    this.displace(vertices, picking.getIntersectionPoint(), picking, (position, weight, toCenter) => {
      position.addScaledVector(toCenter, weight * pull);
    });
  }
}

export class SculptSmooth extends DeformingBrush {
  protected readonly traits: BrushTraits = { ...PLAIN, refines: false };
  /** Smooths along the surface only. */
  _tangent = false;

  /** Two passes over the whole mesh, as one stroke. */
  smoothAll(intensity: number): void {
    const vertices = countUp(this.geometry.getVertexAmount());
    this.change(vertices, () => {
      smooth(this.geometry, vertices, intensity);
      smooth(this.geometry, vertices, intensity);
    });
  }

  protected deform(vertices: Uint32Array): void {
    (this._tangent ? smoothTangent : smooth)(this.geometry, vertices, this._intensity);
  }
}

const brushes = { SculptBrush, SculptFlatten, SculptInflate, SculptCrease, SculptPinch, SculptSmooth };

declare module '../base/namespace' {
  interface KernelMembers extends Readonly<typeof brushes> {}
}

Object.assign(THREEkv, brushes);
