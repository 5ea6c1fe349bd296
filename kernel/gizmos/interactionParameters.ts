import type { Intersection, Object3D, Vector3 } from 'three';
import type { PickFilters } from './manualPicks';

/** Hears how far the user has come. */
export interface PickingTool {
  finishManualGizmoPosition(): void;
  validateFirstPointDirectionDrawing(): void;
  finishManualTransformationDirectionDrawing(): void;
}

/** What picking the gizmo's origin or direction by hand needs from the tool that started it. */
export interface InteractionParameters {
  /** Picks a list of targets under the pointer, nearest first. */
  _intersectionTool?: (event: unknown, targets: readonly Object3D[], recursive?: boolean) => Intersection[];
  _tool?: PickingTool;
  /** Puts filters before all others; answers what takes them away again. */
  _attachFilters?: (filters: PickFilters) => () => void;
  /** The targets. */
  _meshes?: readonly Object3D[];
  _isTutorialMode?: boolean;
  _tutorialMouseClickPoint?: Vector3;
  _tutorialPreviewCube?: Object3D;
  _highlightCube?: () => void;
  _cleanCubeHighlight?: () => void;
  /** Takes the pointer filters of the picking away again. */
  _removeFilters?: () => void;
}
