import type { Vector3 } from 'three';
import { LineMaterial } from 'three/addons/lines/LineMaterial.js';
import { LineSegments2 } from 'three/addons/lines/LineSegments2.js';
import { LineSegmentsGeometry } from 'three/addons/lines/LineSegmentsGeometry.js';
import { THREEkv } from '../base/namespace';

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

const EDGES = [0, 1, 1, 2, 2, 3, 3, 0, 4, 5, 5, 6, 6, 7, 7, 4, 1, 5, 0, 4, 2, 6, 3, 7];

/** The wire box inside the selection box while the selection cube is in use: what its handles have left. */
export class InnerBox extends LineSegments2 {
  declare material: LineMaterial;
  readonly boxColors = { region: 0xffff00, object: 0xffffff };
  readonly _box: OwningBox;

  constructor(box: OwningBox) {
    const material = new LineMaterial({ color: 0xffffff, transparent: true, depthTest: false, linewidth: 2 });
    material.opacity = 0.7;
    super(new LineSegmentsGeometry().setPositions(new Array(EDGES.length * 3).fill(0)), material);
    this._box = box;
    this.renderOrder = 1;
    this.visible = false;
  }

  update(): this {
    const { min, max, offsets } = this._box;
    const [low, high] = [
      { x: min.x + offsets[0], y: min.y + offsets[2], z: min.z + offsets[4] },
      { x: max.x + offsets[1], y: max.y + offsets[3], z: max.z + offsets[5] },
    ];
    const corners = [high, low].flatMap(({ z }) => [
      [high.x, high.y, z],
      [low.x, high.y, z],
      [low.x, low.y, z],
      [high.x, low.y, z],
    ]);
    this.geometry.setPositions(EDGES.flatMap((corner) => corners[corner]));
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
