import type { Vector3 } from 'three';
import type { Coordinates } from '../../kernel/scene/sceneObject';
import type { CameraDragMode, ViewCamera } from '../../kernel/scene/viewCamera';
import type { PointerLike } from './interactionService';

export type ProjectionMode = 'perspective' | 'orthographic';

export type CameraSide =
  | 'left'
  | 'right'
  | 'front'
  | 'back'
  | 'top'
  | 'bottom'
  | 'frontLeft'
  | 'frontRight'
  | 'backLeft'
  | 'backRight'
  | `${'top' | 'bottom'}${'Front' | 'Back' | 'Left' | 'Right'}`
  | `${'top' | 'bottom'}${'Front' | 'Back'}${'Left' | 'Right'}`;

/** What a project stores of its camera. */
export interface CameraSettings {
  position: Coordinates;
  lookAt: Coordinates;
  mode: ProjectionMode;
  zoom: number;
}

/** Turns pointer input into camera motion. */
export interface CameraControls {
  _activeCamera: ViewCamera;
  getRotationCenter(): Vector3 | undefined;
  setRotationCenter(center: Vector3): void;
}

/** The way to the cameras of all views. Every change ends in `Transformation.CameraTransformed`. */
export interface CameraService {
  getCamera(): ViewCamera;
  getControls(): CameraControls;
  setActiveCamera(event: PointerLike): void;
  setCameraTransformationMode(mode: CameraDragMode, viewIndex?: number): void;
  getCameraTransformationMode(): CameraDragMode;
  setCameraTransformationFactor(fine: boolean): void;
  setCameraTransformationSpeed(speed: number): void;
  getCameraTransformationSpeed(): number;
  setZoomToMouse(on: boolean): void;
  getZoomToMouse(): boolean;
  setPosition(position: Coordinates): void;
  setLookAt(point: Coordinates): void;
  resetCamera(silent?: boolean, viewIndex?: number): void;
  setCameraMode(mode: ProjectionMode, silent?: boolean, viewIndex?: number): void;
  getCameraMode(): ProjectionMode;
  panLeft(): void;
  panRight(): void;
  panUp(): void;
  panDown(): void;
  zoomIn(): void;
  zoomOut(): void;
  attachCameraEventsToViewport(): void;
  focusCamera(viewIndex?: number): void;
  /** Looks at the selection from that side, or at the workspace when asked to or when nothing is selected. */
  focusOnSide(side: CameraSide, viewIndex?: number, workspace?: boolean): void;
  setTmpRotationCenter(): void;
  cameraRotate(angles: { x: number; y: number }): void;
  saveToJSON(): CameraSettings;
  updatePreviewHelperCamera(): void;
  /** While set, presses do not move the camera. */
  setSelectionInProgressFlag(inProgress: boolean): void;
}

declare module '../core/services' {
  interface ServiceMap {
    cameraService: CameraService;
  }
}
