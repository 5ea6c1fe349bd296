import { THREEkv } from '../base/namespace';
import { HiddenObject3D } from '../geometry/hiddenObject3D';

declare module '../base/namespace' {
  interface KernelMembers {
    TransformationRulers: typeof TransformationRulers;
  }
}

/** What measures a drag on the canvas. */
export class TransformationRulers extends HiddenObject3D {
  /** Markers at the alignment points of the selection and of the other objects. */
  readonly _helperCubes = new HiddenObject3D();
  #dark = false;

  constructor() {
    super();
    this.add(this._helperCubes);
  }

  updateThemeColor(dark: boolean): void {
    this.#dark = dark;
  }

  isDark(): boolean {
    return this.#dark;
  }
}

THREEkv.TransformationRulers = TransformationRulers;
