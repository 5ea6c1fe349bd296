import { Vector3 } from 'three';
import type { PlainPoint } from '../../../kernel/geometry/contracts';
import { directionOfSide } from '../../../kernel/scene/cameraSides';
import { placeCamera } from '../../../kernel/scene/cameraSteps';
import type { CameraDragMode, ViewCamera } from '../../../kernel/scene/viewCamera';
import type { EventManagerService } from '../../core/eventManagerService';
import { Services } from '../../core/services';
import type { MainService } from '../mainService';
import type { InteractionService, PointerLike } from '../pointer/interactionService';
import { offsetOf } from '../pointer/pointerOffset';
import { readScenePreferences } from '../preferences';
import type { CameraControls } from './CameraControls';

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
  position: PlainPoint;
  lookAt: PlainPoint;
  mode: ProjectionMode;
  zoom: number;
}

/** The way to the cameras of all views. Every change ends in `Transformation.CameraTransformed`. */
interface CameraService {
  getCamera(): ViewCamera;
  getControls(): CameraControls;
  setActiveCamera(event: PointerLike): void;
  /** Takes the active view's camera; views that are laid out anew have new ones. */
  followActiveView(): void;
  setCameraTransformationMode(mode: CameraDragMode, viewIndex?: number): void;
  getCameraTransformationMode(): CameraDragMode;
  setCameraTransformationFactor(fine: boolean): void;
  setCameraTransformationSpeed(speed: number): void;
  getCameraTransformationSpeed(): number;
  setZoomToMouse(on: boolean): void;
  getZoomToMouse(): boolean;
  setPosition(position: PlainPoint): void;
  setLookAt(point: PlainPoint): void;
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

declare module '../../core/services' {
  interface ServiceMap {
    cameraService: CameraService;
  }
}

const SUBSCRIBER = 'services/cameraService';
const HANDLER = 'cameraService';
/** A view that is being turned has nothing to lose: whoever wants the next press gets it. */
const letOthersPress = () => {};
const WARNING_PAUSE = 2000;

/** How near a ray must pass to hit a line, as the camera sees it. */
function computeLinePrecision(camera: ViewCamera): number {
  if (camera.inPerspectiveMode) return camera.position.length() / 175 - 0.7;
  return Math.max(1, ((camera._workspaceSize / 700) * 500) / (90 * camera.zoom));
}

/** Tells, at most every two seconds, that the view is fixed on its centre. */
function createFocusWarning(): () => void {
  let latched = false;
  return () => {
    if (latched) return;
    latched = true;
    setTimeout(() => {
      latched = false;
    }, WARNING_PAUSE);
    const { notificationsManager, localizationService } = Services;
    notificationsManager.warning(localizationService.tryResolveString('tooltips/camera/focusModeEnabled'));
  };
}

class Cameras implements CameraService {
  readonly #main: MainService;
  readonly #events: EventManagerService;
  readonly #interactions: InteractionService;
  readonly #controls: CameraControls;
  readonly #isFirefox: boolean;
  readonly #warnOfFocusMode = createFocusWarning();
  readonly #tmpRotationCenter = new Vector3();
  #isSelecting = false;

  constructor(
    main: MainService,
    events: EventManagerService,
    interactions: InteractionService,
    controls: CameraControls,
    isFirefox: boolean,
  ) {
    this.#main = main;
    this.#events = events;
    this.#interactions = interactions;
    this.#controls = controls;
    this.#isFirefox = isFirefox;
  }

  getCamera(): ViewCamera {
    return this.#controls._activeCamera;
  }

  getControls(): CameraControls {
    return this.#controls;
  }

  setActiveCamera(event: PointerLike): void {
    const { x, y } = offsetOf(Services.uiHelper, event);
    this.#controls._activeCamera = this.#main.getViewport().getActiveCamera(x, y);
  }

  followActiveView(): void {
    this.#controls._activeCamera = this.#main.getViewport().getActiveCamera();
    this.#changed(this.getCamera());
  }

  setCameraTransformationMode(mode: CameraDragMode, viewIndex?: number): void {
    this.#cameraOf(viewIndex, this.#main.getViewport().getActiveCamera())._mode = mode;
  }

  getCameraTransformationMode(): CameraDragMode {
    return this.#main.getViewport().getActiveCamera()._mode;
  }

  setCameraTransformationFactor(fine: boolean): void {
    this.#controls.setTransformationFactor(fine);
  }

  setCameraTransformationSpeed(speed: number): void {
    this.#controls.setTransformationSpeed(speed);
  }

  getCameraTransformationSpeed(): number {
    return this.#controls.getTransformationSpeed();
  }

  setZoomToMouse(on: boolean): void {
    this.#controls.setZoomToMouse(on);
  }

  getZoomToMouse(): boolean {
    return this.#controls.getZoomToMouse();
  }

  setPosition({ x, y, z }: PlainPoint): void {
    const camera = this.getCamera();
    camera.position.set(x, y, z);
    camera.updateMatrixWorld();
    this.#changed(camera);
  }

  setLookAt({ x, y, z }: PlainPoint): void {
    const camera = this.getCamera();
    placeCamera(camera, camera.position, new Vector3(x, y, z));
    this.#changed(camera);
  }

  resetCamera(silent?: boolean, viewIndex?: number): void {
    const camera = this.#cameraOf(viewIndex);
    camera.zoom = 1;
    placeCamera(camera, new Vector3().setScalar(camera._workspaceSize), new Vector3());
    if (!silent) this.#changed(camera);
  }

  setCameraMode(mode: ProjectionMode, silent?: boolean, viewIndex?: number): void {
    const camera = this.#cameraOf(viewIndex);
    const toPerspective = mode === 'perspective';
    if (toPerspective) {
      camera.setZoom(1);
      camera.toPerspective();
    } else {
      camera.normalizePositionAndZoom();
      camera.toOrthographic();
    }
    this.#main.toggleEnvironmentMapVisibility(toPerspective);
    this.#changed(camera);
    if (!silent) this.#events.cameraModeChanged(mode);
  }

  getCameraMode(): ProjectionMode {
    return this.getCamera().inPerspectiveMode ? 'perspective' : 'orthographic';
  }

  panLeft(): void {
    this.#panUnlessFocused((controls) => controls.panLeft());
  }

  panRight(): void {
    this.#panUnlessFocused((controls) => controls.panRight());
  }

  panUp(): void {
    this.#panUnlessFocused((controls) => controls.panUp());
  }

  panDown(): void {
    this.#panUnlessFocused((controls) => controls.panDown());
  }

  zoomIn(): void {
    this.#controls.zoomIn();
  }

  zoomOut(): void {
    this.#controls.zoomOut();
  }

  attachCameraEventsToViewport(): void {
    const { camera } = this.#interactions.layers;
    const onWheel = (event: WheelEvent) => this.#controls.onMouseWheel(event);
    camera.setFilters({
      mousewheel: onWheel,
      mousedown: (event, context, force) => this.#controls.onMouseDown(event, context, force),
      touchstart: (event, context) => this.#controls.onTouchStart(event, context),
    });
    if (this.#isFirefox) camera.setFilter('DOMMouseScroll', onWheel);
  }

  focusCamera(viewIndex?: number): void {
    const camera = this.#cameraOf(viewIndex);
    const { center, distance } = this.#findFocus(camera, false);
    const position = camera.position.clone();
    const normal = this.#main.getTransformations()._regionParameters._normal;
    if (this.#main.isRegionSelectionModeOn() && normal.lengthSq() > 0) {
      position.copy(normal).setLength(distance).add(center);
    }
    placeCamera(camera, position, center);
    this.#controls.setRotationCenter(center.clone());
    this.#changed(camera, true, false);
  }

  focusOnSide(side: CameraSide, viewIndex?: number, workspace?: boolean): void {
    const camera = this.#cameraOf(viewIndex);
    const { center, distance } = this.#findFocus(camera, workspace === true);
    const direction = directionOfSide(side);
    const position = direction ? direction.multiplyScalar(distance).add(center) : camera.position.clone();
    placeCamera(camera, position, center);
    this.#changed(camera);
  }

  setTmpRotationCenter(): void {
    this.#tmpRotationCenter.copy(this.#controls._getRotationCenter());
  }

  cameraRotate(angles: { x: number; y: number }): void {
    this.#controls._activeCamera = this.#main.getViewport().getActiveCamera();
    this.#controls.__rotate(angles, this.#tmpRotationCenter);
  }

  saveToJSON(): CameraSettings {
    const { position, _lookAt, zoom } = this.getCamera();
    return {
      position: { x: position.x, y: position.y, z: position.z },
      lookAt: { x: _lookAt.x, y: _lookAt.y, z: _lookAt.z },
      mode: this.getCameraMode(),
      zoom,
    };
  }

  updatePreviewHelperCamera(): void {
    this.#main.updatePreviewHelperCamera(this.#main.getViewport().getActiveCamera());
  }

  setSelectionInProgressFlag(inProgress: boolean): void {
    this.#isSelecting = inProgress;
  }

  /** Connects the controls with the pointer layers and with those who follow the cameras. */
  listenToControls(): void {
    const controls = this.#controls;
    const tellActive = (active: boolean) => this.#events.cameraTransformationActive(active);
    controls.on('mouseDown', (event, context) => {
      if (this.#isSelecting) return;
      if (event.which === 2 && controls._activeCamera._mode === 'Focus') {
        this.#warnOfFocusMode();
        return;
      }
      const release = controls.onMouseUp.bind(controls);
      context.startInteractionWithPreparedHandlerUsingEvent(event, HANDLER, {
        mousedown: letOthersPress,
        mousemove: controls.onMouseMove.bind(controls),
        mouseup: release,
        mouseout: release,
      });
      tellActive(true);
    });
    controls.on('touchstart', (event, context) => {
      if (this.#isSelecting) return;
      const release = controls.onTouchEnd.bind(controls);
      context.startInteractionWithPreparedHandlerUsingEvent(event, HANDLER, {
        mousedown: letOthersPress,
        touchmove: controls.onTouchMove.bind(controls),
        touchend: release,
        // Where one of the two fingers is lifted, the other counts as a mouse.
        mouseup: release,
      });
      tellActive(true);
    });
    for (const name of ['mouseUp', 'touchend'] as const) {
      controls.on(name, (_event, context) => {
        context.completeInteractionAndDetachHandler();
        tellActive(false);
      });
    }
    controls.on('change', () => this.#changed(this.getCamera()));
  }

  /** The gizmos, the picking of lines and everybody else follow each change. */
  #changed(camera: ViewCamera, ...details: [boolean, boolean] | []): void {
    this.#main.getTransformations().updateCamera();
    this.#main.setLinePrecision(computeLinePrecision(this.getCamera()));
    this.#events.cameraTransformed(undefined, camera, ...details);
  }

  #cameraOf(viewIndex: number | undefined, otherwise = this.getCamera()): ViewCamera {
    return (viewIndex === undefined ? undefined : this.#main.getViewport().views[viewIndex]?.camera) ?? otherwise;
  }

  #panUnlessFocused(panBy: (controls: CameraControls) => void): void {
    if (this.getCamera()._mode === 'Focus') this.#warnOfFocusMode();
    else panBy(this.#controls);
  }

  /** The selection's middle, or the workspace's; never below the floor. */
  #findFocus(camera: ViewCamera, workspace: boolean): { center: Vector3; distance: number } {
    const center = new Vector3();
    if (!workspace && this.#main.selectedObject.getObjects().length > 0) {
      const selection = this.#main.getSurroundingBox().center;
      if (selection.toArray().some(Number.isNaN)) selection.set(0, 0, 0);
      selection.y = Math.max(0, selection.y);
      center.copy(selection);
    }
    return { center, distance: camera.position.distanceTo(center) };
  }
}

Services.addFactory('cameraService', [
  'mainService',
  'rendererService',
  'eventManagerService',
  'interactionService',
  'browserDetector',
  'corvanePluginService',
  'CameraControls',
  (main, renderer, events, interactions, detector, panelSettings, Controls): CameraService => {
    const controls = new Controls(renderer.rendererContainer, main.getSceneDefaultLights());
    const service = new Cameras(main, events, interactions, controls, detector.isFirefox);
    controls.setIntersectionPlanesProvider(() => {
      const { XY, YZ, XZ } = main.getGrid().intersectionPlanes;
      return [XY, YZ, XZ];
    });
    const subscriber = events.getSubscriber(SUBSCRIBER);
    events.Preferences.InverseMouseclickBehaviorChanged.subscribe(subscriber, (inverse) =>
      controls.setInverseMouseclickBehavior(inverse),
    );
    const preferences = readScenePreferences(panelSettings.getPanelSettings('preferences'));
    controls.setInverseMouseclickBehavior(preferences.inverseMouseclickBehavior);
    service.listenToControls();
    controls.setZoomToMouse(true);
    events.Preferences.GridDimensionChanged.subscribeAndReproduceLatestNow(({ size }) => {
      main.getViewport().setWorkspaceSize(size);
      controls.setWorkspaceSize(size);
      main.getTransformations().updateCamera();
    }, subscriber);
    service.resetCamera();
    return service;
  },
]);
