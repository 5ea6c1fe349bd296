import type { CameraDragMode, ViewCamera } from '../../../kernel/scene/viewCamera';
import { Delegate } from '../../core/delegate';
import { Services } from '../../core/services';
import type { ProjectionMode } from '../../scene/camera/cameraService';
import type { ModifiersState } from '../../ui/keys/hotKeysService';
import { createFocusModel, createPrimaryModel, createProjectionModel } from './cameraOptions';

type ActivateMode = (viewIndex?: number, approach?: string) => void;

/** What dragging does in each view, and the toolbar's camera group. */
export interface CameraPanelManager {
  /** Told when a view's mode, or the active view, may have changed. */
  readonly modeListeners: Delegate<[]>;
  /** Told when the active view's projection may have changed. */
  readonly projectionListeners: Delegate<[]>;
  isCameraPanelActive(): true;
  /** Without a view, for the active one; with an approach, the use is reported. */
  setMode(mode: CameraDragMode, viewIndex?: number, approach?: string): void;
  activateCameraRotate: ActivateMode;
  activateCameraZoom: ActivateMode;
  activateCameraPan: ActivateMode;
  activateCameraLock: ActivateMode;
  activateCameraFocus: ActivateMode;
  resetCamera(approach?: string): void;
  cameraModeIs(mode: CameraDragMode): boolean;
  getProjectionMode(): ProjectionMode;
  setProjectionMode(mode: ProjectionMode, byHotKey?: boolean): void;
  hotkeyProjectionMode(): void;
  getCameraFocusOption(): ReturnType<typeof createFocusModel>;
  getPrimaryCameraOption(): ReturnType<typeof createPrimaryModel>;
  getProjectionModeTogglerModel(): ReturnType<typeof createProjectionModel>;
}

declare module '../../core/services' {
  interface ServiceMap {
    cameraPanelManager: CameraPanelManager;
  }
}

/** While Shift is down every view that isn't locked pans; each gets its own mode back. */
class ShiftPanning {
  readonly #ownModes = new Map<ViewCamera, CameraDragMode>();

  follow(isShiftDown: boolean): void {
    this.end();
    if (!isShiftDown) return;
    for (const { camera } of Services.mainService.getViewport().views) {
      if (camera._mode === 'Lock') continue;
      this.#ownModes.set(camera, camera._mode);
      camera._mode = 'Pan';
    }
  }

  end(): void {
    for (const [camera, mode] of this.#ownModes) if (camera._mode === 'Pan') camera._mode = mode;
    this.#ownModes.clear();
  }
}

Services.addFactory('cameraPanelManager', [
  'cameraService',
  'hotKeysService',
  'eventManagerService',
  'usageMonitor',
  (cameras, hotKeys, events, usage) => {
    const panning = new ShiftPanning();
    const followModifiers = ({ shift, platform }: ModifiersState) => {
      panning.follow(shift);
      cameras.setCameraTransformationFactor(platform);
      manager.modeListeners.call(undefined);
    };
    const manager: CameraPanelManager = {
      modeListeners: new Delegate(),
      projectionListeners: new Delegate(),
      isCameraPanelActive: () => true,
      setMode(mode, viewIndex, approach) {
        panning.end();
        cameras.setCameraTransformationMode(mode, viewIndex);
        followModifiers(hotKeys.getModifiersState());
        if (approach) usage.cameraSettingsChanged('transform', mode, approach);
      },
      activateCameraRotate: (viewIndex, approach) => manager.setMode('Rotate', viewIndex, approach),
      activateCameraZoom: (viewIndex, approach) => manager.setMode('Zoom', viewIndex, approach),
      activateCameraPan: (viewIndex, approach) => manager.setMode('Pan', viewIndex, approach),
      activateCameraLock: (viewIndex, approach) => manager.setMode('Lock', viewIndex, approach),
      activateCameraFocus(viewIndex, approach) {
        cameras.focusCamera(viewIndex);
        manager.setMode('Focus', viewIndex, approach);
      },
      resetCamera(approach) {
        cameras.resetCamera();
        usage.cameraSettingsChanged('all', 'reset', approach);
      },
      cameraModeIs: (mode) => cameras.getCameraTransformationMode() === mode,
      getProjectionMode: () => cameras.getCameraMode(),
      setProjectionMode(mode, byHotKey) {
        cameras.setCameraMode(mode === 'orthographic' ? mode : 'perspective');
        const approach = byHotKey ? 'hotkey' : 'toolbar';
        usage.cameraSettingsChanged('projection', mode, byHotKey === undefined ? '' : approach);
      },
      hotkeyProjectionMode: () =>
        cameras.setCameraMode(cameras.getCamera().inPerspectiveMode ? 'orthographic' : 'perspective'),
      getCameraFocusOption: createFocusModel,
      getPrimaryCameraOption: () => createPrimaryModel(manager),
      getProjectionModeTogglerModel: () => createProjectionModel(manager),
    };
    hotKeys.subscribeForModifiersChanges(followModifiers);
    // Whoever changes a projection or the active view, the toolbar shows it.
    events.Transformation.CameraTransformed.subscribe('services/cameraPanelManager', () => {
      manager.projectionListeners.call(undefined);
      manager.modeListeners.call(undefined);
    });
    return manager;
  },
]);
