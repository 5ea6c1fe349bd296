import { BufferAttribute, BufferGeometry, DoubleSide, type Matrix4, Mesh, MeshBasicMaterial, Vector3 } from 'three';
import type { Geometry } from '../../geometry/contracts';
import { cornersOfFace } from '../../geometry/meshElements';

const MOST_CORNERS = 4;
const LOOK = {
  color: 0x0000ff,
  transparent: true,
  opacity: 0.3,
  side: DoubleSide,
  polygonOffset: true,
  polygonOffsetFactor: -1,
  polygonOffsetUnits: -4,
  depthWrite: false,
};

const corner = new Vector3();

/** Covers the face that the pointer is on. */
export class FaceHighlight extends Mesh<BufferGeometry, MeshBasicMaterial> {
  constructor() {
    super(new BufferGeometry(), new MeshBasicMaterial(LOOK));
    this.geometry.setAttribute('position', new BufferAttribute(new Float32Array(MOST_CORNERS * 3), 3));
    this.geometry.setIndex([0, 1, 2, 0, 2, 3]);
    this.renderOrder = 1;
    this.visible = false;
  }

  show(geometry: Geometry, face: number, matrix: Matrix4): void {
    const corners = cornersOfFace(geometry, face);
    const positions = this.geometry.getAttribute('position');
    for (let index = 0; index < MOST_CORNERS; index++) {
      // The second half of a triangle falls together.
      const vertex = corners[Math.min(index, corners.length - 1)];
      const { x, y, z } = corner.fromArray(geometry.getVertices(), vertex * 3).applyMatrix4(matrix);
      positions.setXYZ(index, x, y, z);
    }
    positions.needsUpdate = true;
    this.geometry.computeBoundingSphere();
    this.visible = true;
  }
}
