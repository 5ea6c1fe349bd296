import { BoxGeometry, Mesh, MeshBasicMaterial } from 'three';
import { THREEkv } from '../base/namespace';
import { HiddenObject3D } from '../geometry/hiddenObject3D';
import type { ViewCamera } from '../scene/viewCamera';

declare module '../base/namespace' {
  interface KernelMembers {
    TransformationRulers: typeof TransformationRulers;
  }
}

const OWN_CUBES = 6;
const OWN_COLOR = 0xffff00;
const OTHER_COLOR = 0x0000ff;
const cubeShape = new BoxGeometry(1.6, 1.6, 1.6);

function makeCube(isOwn: boolean): Mesh {
  const color = isOwn ? OWN_COLOR : OTHER_COLOR;
  const cube = new Mesh(cubeShape, new MeshBasicMaterial({ color, transparent: true, depthTest: false }));
  cube.renderOrder = isOwn ? 0.9 : 1;
  cube.visible = false;
  return cube;
}

/** What measures a drag on the canvas. */
export class TransformationRulers extends HiddenObject3D {
  /** Markers at the alignment points of the selection, then of the other objects. */
  readonly _helperCubes = new HiddenObject3D();
  _isDark = false;

  constructor() {
    super();
    this.add(this._helperCubes);
  }

  populateCubes(count: number): void {
    for (let index = 0; index < OWN_CUBES + count; index++) this._helperCubes.add(makeCube(index < OWN_CUBES));
  }

  removeCubes(): void {
    for (const cube of this._helperCubes.children) if (cube instanceof Mesh) cube.material.dispose();
    this._helperCubes.clear();
  }

  hideDrag(): void {
    for (const cube of this._helperCubes.children) cube.visible = false;
  }

  followCamera(camera: ViewCamera): void {
    const parallel = Math.min(((camera._workspaceSize / 700) * 500) / (camera.zoom * 200), 6);
    for (const cube of this._helperCubes.children) {
      const scale = camera.inPerspectiveMode
        ? Math.min(camera.position.distanceTo(cube.position) / 500, 3.5)
        : parallel < 1
          ? parallel ** 3
          : parallel;
      cube.scale.setScalar(scale);
    }
  }

  updateThemeColor(dark: boolean): void {
    this._isDark = dark;
  }
}

THREEkv.TransformationRulers = TransformationRulers;
