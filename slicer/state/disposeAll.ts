import { Line, Mesh, type Object3D } from 'three';

/** Releases the geometry and the materials of everything that is drawn below a node. */
export function disposeAll(root: Object3D): void {
  root.traverse((node) => {
    if (!(node instanceof Mesh || node instanceof Line)) return;
    node.geometry.dispose();
    for (const material of [node.material].flat()) material.dispose();
  });
}
