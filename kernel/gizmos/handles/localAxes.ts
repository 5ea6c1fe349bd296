import { Color, CylinderGeometry, Mesh } from 'three';
import { TransformationGizmos } from '../transformationGizmos';

const LENGTH = 6;

/** Colour of each rod, with the turn that lays it along its axis. */
const RODS = [
  [0x3da839, 0, 0],
  [0xc40031, 0, -Math.PI / 2],
  [0x0248d4, Math.PI / 2, 0],
] as const;

/** Three rods that show how an object stands. */
export class LocalAxes extends TransformationGizmos {
  constructor() {
    super();
    const rod = new CylinderGeometry(0.4, 0.4, LENGTH, 8).translate(0, LENGTH / 2, 0);
    for (const [color, aboutX, aboutZ] of RODS) {
      const material = this.copyMaterial(new Color(color));
      material.vertexColors = false;
      const mesh = new Mesh(rod, material);
      mesh.rotation.set(aboutX, 0, aboutZ);
      mesh.scale.set(1, 1.5, 1);
      mesh.renderOrder = 1;
      this.add(mesh);
    }
  }
}
