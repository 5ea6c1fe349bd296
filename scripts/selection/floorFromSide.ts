import { type Intersection, Object3D, type Raycaster, Vector3 } from 'three';

const view = new Vector3();

/**
 * The floor for a view from the side, which shows it as a line that no pointer meets. Below the pointer then lies the
 * place in the middle of the workspace, as deep in the picture as its centre.
 */
export class FloorFromSide extends Object3D {
  override raycast({ camera, ray }: Raycaster, hits: Intersection[]): void {
    camera?.getWorldDirection(view).setY(0);
    const distance = -ray.origin.dot(view) / ray.direction.dot(view);
    if (distance > 0) hits.push({ distance, point: ray.at(distance, new Vector3()).setY(0), object: this });
  }
}
