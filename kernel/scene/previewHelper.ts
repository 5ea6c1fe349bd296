import type { Line, Mesh, Object3D } from 'three';
import type { ViewCamera } from './viewCamera';

/** Ready-made lines and markers that tools borrow while the user works, and hand back. */
export interface PreviewHelper extends Object3D {
  /** Distance at which a marker has its plain size; each tool sets it before use. */
  scaleFactor: number;
  _scaleValue: number;
  _camera: ViewCamera | undefined;
  readonly _previewLine: Line;
  readonly _previewLine2: Line;
  readonly _previewLine3: Line;
  readonly _previewLine4: Line;
  readonly _previewLine5: Line;
  readonly _previewLine6: Line;
  readonly _previewCube: Mesh;
  readonly _previewCube2: Mesh;
  readonly _previewCube3: Mesh;
  readonly _previewCube4: Mesh;
  readonly _previewCube5: Mesh;
  setSize(size: string): void;
  updateToCamera(camera?: ViewCamera): void;
  reset(): void;
}
