/*
 * Holds a sculpting centre, taken from the middle of the octree's bounds, and a mirror plane whose
 * normal follows the axes that are switched on. Both vectors are changed in place, so a caller
 * that keeps the result of getCenter sees later updates.
 */
import { Vector3 } from 'three';
import { THREEkv } from '../../base/namespace';
import type { Geometry } from '../contracts';

export interface SymmetryAxis {
  labelText: string;
  value: boolean;
}

const NORMALS: Record<string, [number, number, number]> = {
  XYZ: [1, 1, 1],
  XY: [1, 1, 0],
  XZ: [1, 0, 1],
  YZ: [0, 1, 1],
  X: [1, 0, 0],
  Y: [0, 1, 0],
  Z: [0, 0, 1],
};

/** The centre of sculpting and the plane that mirrored brushes work across. */
export class TransformData {
  _center = new Vector3();
  _symmetryPlaneOrigin = new Vector3();
  _symmetryPlaneNormal = new Vector3(1, 0, 0);
  readonly _geometry: Geometry;

  constructor(geometry: Geometry) {
    this._geometry = geometry;
  }

  getCenter(): Vector3 {
    return this._center;
  }

  updateCenter(): void {
    const [minX, minY, minZ, maxX, maxY, maxZ] = this._geometry._octree.getLocalBound();
    this._center.set((minX + maxX) / 2, (minY + maxY) / 2, (minZ + maxZ) / 2);
  }

  /** The axes are named as the workspace shows them; outside "XZY" its Y is our Z. */
  setSymmetryAxes(axes: readonly SymmetryAxis[], orientation: string): void {
    const key = axes
      .filter((axis) => axis.value)
      .map((axis) => axis.labelText)
      .join('');
    // The key follows the order of the list. No axis at all, or an order the table lacks such as
    // "ZX", falls back to X.
    const [x, y, z] = NORMALS[key] ?? NORMALS.X;
    // XY is [1, 1, 0] and becomes about (0.707, 0.707, 0) under "XZY", but (0.707, 0, 0.707)
    // otherwise.
    if (orientation === 'XZY') this._symmetryPlaneNormal.set(x, y, z).normalize();
    else this._symmetryPlaneNormal.set(x, z, y).normalize();
  }
}

declare module '../../base/namespace' {
  interface KernelMembers {
    TransformData: typeof TransformData;
  }
}

THREEkv.TransformData = TransformData;
