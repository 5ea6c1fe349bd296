import { EventDispatcher } from 'three';
import { THREEkv } from '../base/namespace';
import type { SceneObject } from '../geometry/contracts';

declare module '../base/namespace' {
  interface KernelMembers {
    SelectedObject: typeof SelectedObject;
  }
}

/** Holds the selected objects, in the order of selecting. */
export class SelectedObject extends EventDispatcher<{ selectedObjectUpdated: object }> {
  objects: SceneObject[] = [];

  /** Takes the list as the selection and tells the listeners. */
  update(objects: SceneObject[] = this.objects): void {
    this.objects = objects;
    this.dispatchEvent({ type: 'selectedObjectUpdated' });
  }
}

THREEkv.SelectedObject = SelectedObject;
