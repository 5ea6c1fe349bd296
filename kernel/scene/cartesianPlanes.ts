/*
 * Builds three coloured squares through the origin, one per coordinate plane, as children of one
 * object. The class is also put on the THREEkv namespace when the module loads, so importing it
 * has an effect of its own.
 */
import { DoubleSide, type Material, Mesh, MeshBasicMaterial, Object3D, PlaneGeometry } from 'three';
import { THREEkv } from '../base/namespace';
import { PLANE_NAMES, type PlaneName } from './planes';

declare module '../base/namespace' {
  interface KernelMembers {
    CartesianPlanes: typeof CartesianPlanes;
  }
}

/** How the floor and the walls are turned. */
export const PLANE_ROTATIONS: Readonly<Record<PlaneName, readonly [x: number, y: number, z: number]>> = {
  XY: [0, 0, 0],
  YZ: [0, Math.PI / 2, 0],
  XZ: [(3 * Math.PI) / 2, 0, 0],
};

class CartesianPlane extends Mesh<PlaneGeometry, Material> {
  readonly planeName: PlaneName;

  constructor(name: PlaneName, geometry: PlaneGeometry, material: Material) {
    super(geometry, material);
    this.planeName = name;
    this.name = `Intersection plane ${name}`;
    // The square starts out facing z; a quarter turn about y makes it face x, and three quarters
    // about x make it face y.
    this.rotation.set(...PLANE_ROTATIONS[name]);
  }
}

/** Three squares, one per plane. */
export class CartesianPlanes extends Object3D {
  readonly XY: CartesianPlane;
  readonly YZ: CartesianPlane;
  readonly XZ: CartesianPlane;

  constructor(edge: number, materials?: Material | readonly [Material, Material, Material]) {
    super();
    // One geometry serves all three squares, so changing it changes each of them.
    const geometry = new PlaneGeometry(edge, edge);
    const plain = new MeshBasicMaterial({ color: 0x000000, transparent: true, side: DoubleSide, opacity: 1 });
    // Without materials each plane gets its own, so one can fade alone; a single given material is
    // shared.
    const [xy, yz, xz] =
      materials === undefined
        ? [plain, plain.clone(), plain.clone()]
        : 'length' in materials
          ? materials
          : [materials, materials, materials];
    this.XY = new CartesianPlane('XY', geometry, xy);
    this.YZ = new CartesianPlane('YZ', geometry, yz);
    this.XZ = new CartesianPlane('XZ', geometry, xz);
    for (const name of PLANE_NAMES) this.add(this[name]);
  }
}

THREEkv.CartesianPlanes = CartesianPlanes;
