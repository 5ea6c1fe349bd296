import { Object3D } from 'three';
import { THREEkv } from '../base/namespace';

declare module '../base/namespace' {
  interface KernelMembers {
    HiddenObject3D: typeof HiddenObject3D;
  }
}

/** A container of helpers, which never counts as an object of the scene. */
export class HiddenObject3D extends Object3D {
  readonly isHiddenObject3D = true;
}

THREEkv.HiddenObject3D = HiddenObject3D;
