/*
 * Draws a wire box whose eight corners follow another box, each side shifted by its own offset.
 * The constructor keeps a reference to that box and builds the wire from corners at zero, hidden
 * at first, so update must run before the wire has any extent and again whenever the bounds or
 * offsets change.
 */
import type { Vector3 } from 'three';
import { LineMaterial } from 'three/addons/lines/LineMaterial.js';
import { LineSegments2 } from 'three/addons/lines/LineSegments2.js';
import { THREEkv } from '../base/namespace';
import type { ProfileGeometry } from '../geometry/sketch/profileGeometry';
import { createWireGeometry } from './wireGeometry';

declare module '../base/namespace' {
  interface KernelMembers {
    InnerBox: typeof InnerBox;
  }
}

interface OwningBox {
  readonly min: Vector3;
  readonly max: Vector3;
  readonly offsets: readonly number[];
}

/**
 * Pairs of corner ids: a ring over 0 to 3, a ring over 4 to 7, and four links between ids that
 * differ by 4. They depend on the numbering in update.
 */
const EDGES = [
  [0, 1],
  [1, 2],
  [2, 3],
  [3, 0],
  [4, 5],
  [5, 6],
  [6, 7],
  [7, 4],
  [1, 5],
  [0, 4],
  [2, 6],
  [3, 7],
] as const;
const CORNERS = Array.from({ length: 8 }, () => ({ x: 0, y: 0, z: 0 }));

/** The wire box inside the selection box while the selection cube is in use: what its handles have left. */
export class InnerBox extends LineSegments2 {
  declare geometry: ProfileGeometry;
  declare material: LineMaterial;
  readonly boxColors = { region: 0xffff00, object: 0xffffff };
  readonly _box: OwningBox;

  constructor(box: OwningBox) {
    const material = new LineMaterial({ color: 0xffffff, transparent: true, depthTest: false, linewidth: 2 });
    material.opacity = 0.7;
    super(createWireGeometry(CORNERS, EDGES), material);
    this._box = box;
    this.renderOrder = 1;
    this.visible = false;
  }

  update(): this {
    const { min, max, offsets } = this._box;
    for (const [id, vertex] of this.geometry.getVertices().entries()) {
      // The id alone selects the sides, and offsets are added as signed values in the order min x,
      // max x, min y, max y, min z, max z. Id 6 gives 6 % 4 = 2, hence min.x + offsets[0], min.y +
      // offsets[2] and min.z + offsets[4].
      const isLeft = id % 4 === 1 || id % 4 === 2;
      vertex.set(
        isLeft ? min.x + offsets[0] : max.x + offsets[1],
        id % 4 > 1 ? min.y + offsets[2] : max.y + offsets[3],
        id > 3 ? min.z + offsets[4] : max.z + offsets[5],
      );
    }
    this.geometry.updateRenderingBuffers();
    this.geometry.computeBoundingSphere();
    return this;
  }

  setColorMode(mode: 'region' | 'object'): void {
    this.material.color.set(this.boxColors[mode]);
  }

  setResolution(width: number, height: number): void {
    this.material.resolution.set(width, height);
  }
}

THREEkv.InnerBox = InnerBox;
