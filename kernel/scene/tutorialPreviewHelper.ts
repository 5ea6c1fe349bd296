import { BoxGeometry, Mesh, MeshBasicMaterial, Object3D } from 'three';
import { LineMaterial } from 'three/addons/lines/LineMaterial.js';
import { LineSegments2 } from 'three/addons/lines/LineSegments2.js';
import { LineSegmentsGeometry } from 'three/addons/lines/LineSegmentsGeometry.js';
import { DEFAULT_COLOR } from '../base/constants';
import { THREEkv } from '../base/namespace';
import { helperSizeFactor, markerScale } from './markerScale';
import { resetPlacement } from './previewHelper';
import type { ViewCamera } from './viewCamera';

declare module '../base/namespace' {
  interface KernelMembers {
    TutorialPreviewHelper: typeof TutorialPreviewHelper;
    TUTORIAL_VISUALIZATION_HELPER: TutorialPreviewHelper;
  }
}

function makeLine(linewidth: number, renderOrder: number, depthTest: boolean, vertexColors = false): LineSegments2 {
  const line = new LineSegments2(
    new LineSegmentsGeometry(),
    new LineMaterial({ transparent: true, linewidth, depthTest, vertexColors }),
  );
  line.renderOrder = renderOrder;
  return line;
}

/** What shows the user of a tutorial where to act. */
export class TutorialPreviewHelper extends Object3D {
  scaleFactor = 0;
  _size = 'medium';
  _camera: ViewCamera | null = null;
  readonly _tutorialPreviewCube = new Mesh(
    new BoxGeometry(3, 3, 3),
    new MeshBasicMaterial({ color: DEFAULT_COLOR, depthTest: false, transparent: true }),
  );
  readonly _tutorialPreviewLine = makeLine(2, 1, false);
  readonly _tutorialPreviewLine2 = makeLine(5, 0.6, true);
  readonly _tutorialPreviewLine3 = makeLine(4, 0.75, true, true);

  constructor() {
    super();
    this.visible = false;
    this._tutorialPreviewCube.renderOrder = 0.8;
  }

  setSize(size: string): void {
    this._size = size || 'medium';
  }

  updateToCamera(camera = this._camera): void {
    if (!camera) return;
    const scale = markerScale(camera, this._tutorialPreviewCube, this.scaleFactor) * helperSizeFactor(this._size);
    this._tutorialPreviewCube.scale.setScalar(scale);
  }

  updateMaterialResolution(width: number, height: number): void {
    for (const line of this.#lines()) line.material.resolution.set(width, height);
  }

  reset(): void {
    for (const line of this.#lines()) {
      resetPlacement(line);
      line.material.color.set(0xffffff);
      line.material.linewidth = 1;
      line.material.resolution.set(1, 1);
    }
    resetPlacement(this._tutorialPreviewCube);
    this._tutorialPreviewCube.material.color.copy(DEFAULT_COLOR);
  }

  #lines(): LineSegments2[] {
    return [this._tutorialPreviewLine, this._tutorialPreviewLine2, this._tutorialPreviewLine3];
  }
}

THREEkv.TutorialPreviewHelper = TutorialPreviewHelper;
