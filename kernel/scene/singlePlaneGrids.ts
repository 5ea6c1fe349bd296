import { Box3, DoubleSide, MeshBasicMaterial, Object3D } from 'three';
import { THREEkv } from '../base/namespace';
import { CartesianPlanes, PLANE_ROTATIONS } from './cartesianPlanes';
import { GridHelper1, GridHelper2, type GridHelper3 } from './gridLines';
import { PLANE_NAMES, type PlaneName } from './planes';

declare module '../base/namespace' {
  interface KernelMembers {
    GridXYZ: typeof GridXYZ;
    GridXYZ1: typeof GridXYZ1;
    GridXYZ2: typeof GridXYZ2;
  }
}

const PLANE_EDGE = 200;
const USUAL_LINES = 30;

const makeSurface = () => new MeshBasicMaterial({ transparent: true, opacity: 0, side: DoubleSide });

/** A workspace with one plane in use at a time. */
class SinglePlaneGrid extends Object3D {
  activePlane: PlaneName = 'XZ';
  /** Picked by rays; lies in the active plane. */
  readonly intersectionPlane = new CartesianPlanes(PLANE_EDGE, makeSurface()).XZ;
  readonly worldBoundingBox = new Box3();

  constructor() {
    super();
    this.add(this.intersectionPlane);
  }

  updateWorldBoundingBox(): void {
    this.worldBoundingBox.setFromObject(this);
  }
}

/** Only surfaces, which receive shadows. */
export class GridXYZ extends SinglePlaneGrid {
  readonly planes = new CartesianPlanes(PLANE_EDGE, makeSurface());

  constructor() {
    super();
    for (const plane of PLANE_NAMES) this.planes[plane].receiveShadow = true;
    this.add(this.planes);
    this.updateWorldBoundingBox();
  }
}

class LinedPlane extends SinglePlaneGrid {
  grid: GridHelper3 | undefined;

  protected show(grid: GridHelper3): void {
    this.grid?.removeFromParent();
    this.grid?.dispose();
    this.grid = grid;
    grid.rotation.set(...PLANE_ROTATIONS[this.activePlane]);
    this.add(grid);
    this.updateWorldBoundingBox();
  }
}

/** Lines by the size of the square and their spacing. */
export class GridXYZ1 extends LinedPlane {
  setGrid(size: number, step: number): void {
    this.show(new GridHelper1(size, step));
  }
}

/** Lines by their number and spacing. */
export class GridXYZ2 extends LinedPlane {
  setGrid(lines = USUAL_LINES, spacing = USUAL_LINES): void {
    this.show(new GridHelper2(lines, spacing));
  }
}

THREEkv.GridXYZ = GridXYZ;
THREEkv.GridXYZ1 = GridXYZ1;
THREEkv.GridXYZ2 = GridXYZ2;
