import { Object3D, Vector3 } from 'three';
import { LineMaterial } from 'three/addons/lines/LineMaterial.js';
import { DEFAULT_COLOR } from '../base/constants';
import { THREEkv } from '../base/namespace';
import { Mesh } from '../geometry/mesh';
import { BufferProfileGeometry, type ProfileGeometry } from '../geometry/sketch/profileGeometry';
import { PhongMaterial } from '../materials/meshMaterials';
import { helperSizeFactor, markerScale } from './markerScale';
import { PreviewCubeGeometry } from './previewCubeGeometry';
import { resetPlacement, WideLine } from './previewHelper';
import type { ViewCamera } from './viewCamera';
import { createWireGeometry } from './wireGeometry';

declare module '../base/namespace' {
  interface KernelMembers {
    TutorialPreviewHelper: typeof TutorialPreviewHelper;
    TUTORIAL_VISUALIZATION_HELPER: TutorialPreviewHelper;
  }
}

interface LineLook {
  linewidth: number;
  renderOrder: number;
  depthTest: boolean;
  vertexColors?: boolean;
}

function makeLine(geometry: ProfileGeometry, { renderOrder, ...look }: LineLook): WideLine {
  const line = new WideLine(geometry, new LineMaterial({ transparent: true, ...look }));
  line.renderOrder = renderOrder;
  return line;
}

/** One edge, to be laid where the user must act. */
const makeEdge = () => createWireGeometry([new Vector3(), new Vector3()], [[0, 1]]);

function makeCube(): Mesh {
  const material = new PhongMaterial({ color: DEFAULT_COLOR, wireframe: 0 });
  Object.assign(material, { depthTest: false, transparent: true });
  const cube = new Mesh(new PreviewCubeGeometry(), [material]);
  cube.renderOrder = 0.8;
  return cube;
}

/** What shows the user of a tutorial where to act. */
export class TutorialPreviewHelper extends Object3D {
  scaleFactor = 0;
  _size = 'medium';
  _camera: ViewCamera | null = null;
  readonly _tutorialPreviewCube = makeCube();
  readonly _tutorialPreviewLine = makeLine(makeEdge(), { linewidth: 2, renderOrder: 1, depthTest: false });
  readonly _tutorialPreviewLine2 = makeLine(makeEdge(), { linewidth: 5, renderOrder: 0.6, depthTest: true });
  readonly _tutorialPreviewLine3 = makeLine(new BufferProfileGeometry(), {
    linewidth: 4,
    renderOrder: 0.75,
    depthTest: true,
    vertexColors: true,
  });

  constructor() {
    super();
    this.visible = false;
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
    this._tutorialPreviewCube.changeMaterialColors(DEFAULT_COLOR);
  }

  #lines(): WideLine[] {
    return [this._tutorialPreviewLine, this._tutorialPreviewLine2, this._tutorialPreviewLine3];
  }
}

THREEkv.TutorialPreviewHelper = TutorialPreviewHelper;
