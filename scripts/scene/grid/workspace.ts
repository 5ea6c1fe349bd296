/*
 * Builds two groups of the main service's operations: one for units, orientation and tutorial
 * mode, one for the size, the look and the views of the workspace. Both work on the same scene
 * graph and SceneState. That state remembers what a tutorial, a drawing or a borrowed layout has
 * displaced, and which room is only lent. initGridSettings redirects loaded values into these
 * memories while such a mode is on, and getGridSettings reads them back, so a record made
 * meanwhile describes the project's own workspace.
 */
import { Box3, Vector3 } from 'three';
import type { Units } from '../../../kernel/base/units';
import type { EventManagerService } from '../../core/eventManagerService';
import type { CorvanePluginService } from '../../core/loading/corvanePluginService';
import type { NotificationsManager } from '../../core/notificationsManager';
import { Services } from '../../core/services';
import type { ScenePasses } from '../look/scenePasses';
import type { MainService } from '../mainService';
import { readScenePreferences, type ScenePreferences } from '../preferences';
import type { SceneGraph } from '../sceneGraph';
import type { SceneState } from '../sceneState';
import {
  applyGridLook,
  boundWorkspace,
  type GridSettings,
  mergeSettings,
  type OrientationMode,
  readGridSettings,
} from './gridSettings';

export function workInUnits(
  graph: SceneGraph,
  state: SceneState,
  events: EventManagerService,
  readPreferences: () => ScenePreferences,
) {
  const setOrientation = (mode: OrientationMode) => {
    graph.grid.setOrientationMode(mode);
    events.orientationChanged();
  };
  // Stores the units and announces them; the tutorial switches use this one. The `setUnits` that
  // is returned below only stores.
  const setUnits = (units: Units) => {
    state.units = units;
    events.unitsChanged(units);
  };
  return {
    setOrientation,
    getUnits: () => state.units,
    // During a tutorial these are the units from before it, otherwise the present ones.
    getOwnUnits: () => state.beforeTutorial?.units ?? state.units,
    setUnits: (units) => {
      state.units = units;
    },
    getOrientation: () => graph.grid.getOrientationMode(),
    setGridSettingsForTutorial() {
      const { grid } = graph;
      const [size, step] = [grid.getSize(), grid.getStep()];
      // Assigned only when nothing is remembered yet: a second call would otherwise record the
      // tutorial's own millimetres and orientation as the user's.
      state.beforeTutorial ??= { units: state.units, orientation: grid.getOrientationMode(), size, step };
      setUnits('mm');
      setOrientation('XZY');
      events.enableMultipleObjectsHotkeyChanged(false);
    },
    revertGridSettingsForTutorial() {
      if (!state.beforeTutorial) return;
      const { units, orientation, size, step } = state.beforeTutorial;
      setUnits(units);
      setOrientation(orientation);
      // Cleared before the resize, so that whoever reads the settings on its event gets the live
      // values. The size and step needed below were taken out above.
      state.beforeTutorial = undefined;
      // What was built stays, and needs its room.
      Services.mainService.setGridSize(Math.max(size, graph.grid.getSize()), step);
      events.enableMultipleObjectsHotkeyChanged(readPreferences().enableMultipleObjectsHotkey);
    },
    getStepValue: () => state.stepValue,
    setStepValue: (value) => {
      state.stepValue = value;
    },
    getSnapValue: () => 1,
    getLinePrecision: () => state.linePrecision,
    setLinePrecision: (distance) => {
      state.linePrecision = distance;
    },
    getAnimationRecordingStatus: () => state.isRecordingAnimation,
    setAnimationRecordingStatus(recording) {
      state.isRecordingAnimation = Boolean(recording);
      events.animationRecordingStatusChanged(state.isRecordingAnimation);
    },
  } satisfies Partial<MainService>;
}

/** The operations on the size, the grid and the views of the workspace. */
export function arrangeWorkspace(
  graph: SceneGraph,
  state: SceneState,
  passes: ScenePasses,
  events: EventManagerService,
  notifications: NotificationsManager,
  panelSettings: CorvanePluginService,
) {
  const { viewport, transformations, previewHelper, tutorialPreviewHelper } = graph;
  const readDefaults = () => panelSettings.getPluginDefaultSettings('gridSettings') as GridSettings;
  const followCamera = () => graph.grid.updateToCamera(viewport.getActiveCamera(), true);
  // The grid is told the amount that the viewport holds after setAmount, not the one asked for.
  // Until the scene is complete the work ends there, without calling the services for the map and
  // the camera.
  const showViews = (amount: number) => {
    viewport.setAmount(amount);
    graph.grid.setViewports(viewport.amount);
    viewport.populateFromAmount();
    if (!state.complete) return;
    // New views are in perspective, whatever the old ones were.
    Services.mainService.toggleEnvironmentMapVisibility(true);
    Services.cameraService.followActiveView();
  };
  // Viewport and grid each hold the size, so both are set here together, and the grid is then
  // fitted to the active camera.
  const setGrid = (size: number, step: number) => {
    viewport.workspaceSize = size;
    graph.grid.setGrid(size, step);
    followCamera();
  };

  const hidePlanes = () => {
    for (const plane of graph.grid.gridNames) graph.grid.setPlaneVisibility(false, plane);
  };
  // Runs in a fixed order: bound and set the size, show the views, apply the look, then put back
  // what a running drawing or tutorial had changed. The look makes planes visible as the record
  // says, so hiding them again has to come after it.
  const initGridSettings = (record: Readonly<Record<string, unknown>>) => {
    const defaults = readDefaults();
    const settings = mergeSettings(defaults, record);
    const stored = panelSettings.getPanelSettings('preferences');
    // The stored panel settings serve only when the service has no preferences to give.
    const preferences = Services.preferencesService.getPreferencesSettings() ?? readScenePreferences(stored);
    const { size, step, recovered } = boundWorkspace(settings.size, settings.step);
    if (recovered) notifications.warning('Workspace settings are recovered');
    setGrid(size, step);
    // While a layout has borrowed the views, the record's number is only noted as the one to
    // return to, and the screen stays as it is.
    if (state.viewsBefore) state.viewsBefore = settings.viewports;
    else showViews(settings.viewports);
    applyGridLook(graph.grid, settings, defaults, preferences);
    if (state.beforeDrawing) {
      // The drawing will end with the planes of the loaded record, not with those of the workspace
      // before it.
      state.beforeDrawing = settings.show;
      hidePlanes();
    }
    if (state.beforeTutorial) {
      // The remembered units are left alone; orientation, size and step are now those of the
      // record.
      Object.assign(state.beforeTutorial, { orientation: graph.grid.getOrientationMode(), size, step });
    }
    followCamera();
    if (preferences.themeMode === 'dark') Services.uiHelper.addClassBySelector('body', 'dark-mode');
    // Read back from the grid, so that later enlargements use the step that is really in force.
    state.stepValue = graph.grid.getStep();
    transformations.setGizmoSize(preferences.changeGizmoSize);
    transformations.setHelperSize(preferences.changeHelperSize);
    previewHelper.setSize(preferences.changeHelperSize);
    tutorialPreviewHelper.setSize(preferences.changeHelperSize);
    events.showPositionSizeChanged(preferences.showPositionAndSize);
    events.inverseMouseclickBehaviorChanged(preferences.inverseMouseclickBehavior);
    return settings;
  };

  return {
    initGridSettings,
    getGridSettings() {
      const settings = readGridSettings(graph, passes.vignette.uniforms.lightIntensity.value);
      const { show } = settings;
      const { beforeDrawing: before, beforeTutorial: ownWorkspace } = state;
      // What a tutorial or a layout has borrowed, or a sketch hidden, is not the project's to keep.
      return {
        ...settings,
        viewports: state.viewsBefore ?? settings.viewports,
        orientationMode: ownWorkspace?.orientation ?? settings.orientationMode,
        size: Math.max(settings.size, ownWorkspace?.size ?? 0),
        step: ownWorkspace?.step ?? settings.step,
        show: {
          ...show,
          pfront: show.pfront || before?.pfront === true,
          ptop: show.ptop || before?.ptop === true,
          pright: show.pright || before?.pright === true,
        },
      };
    },
    // A copy, so that a caller may change it without touching the panel's defaults.
    getDefaultGridSettings: () => structuredClone(readDefaults()),
    setGridSettingForDrawing() {
      // Only the first call remembers the flags; a repeated one would find the planes already
      // hidden. The intensity of 0 has no effect, as only `show` is used.
      state.beforeDrawing ??= readGridSettings(graph, 0).show;
      hidePlanes();
    },
    revertGridSettingForDrawing() {
      if (!state.beforeDrawing) return;
      const { pfront, pright, ptop, lines, colors, labels, measurements } = state.beforeDrawing;
      graph.grid.setPlaneVisibility(pfront, 'XY');
      graph.grid.setPlaneVisibility(pright, 'YZ');
      graph.grid.setPlaneVisibility(ptop, 'XZ');
      graph.grid.setLinesVisibility(lines);
      graph.grid.setColorPlanesVisibility(colors);
      graph.grid.setLabelsVisibility(labels);
      graph.grid.setRulerPlanesVisibility(measurements);
      state.beforeDrawing = undefined;
    },
    // Takes the values as they are, without bounds. The step and the grid are set before the
    // event, so listeners find both up to date.
    setGridSize(size, step) {
      state.stepValue = step;
      setGrid(size, step);
      events.gridDimensionChanged(graph.grid);
    },
    // Returns whether the project's own size grew. In a workspace of 300, of which 200 is its own,
    // a wish for 250 resizes nothing: the undo step notes 200, and the loan now starts at 250. A
    // wish for 400 does resize, and the old loan lapses because its `to` no longer matches.
    enlargeGrid(size, undoAction, step = state.stepValue) {
      const { mainService } = Services;
      const present = graph.grid.getSize();
      const own = mainService.withoutLentRoom(present);
      // Written as a negation so that NaN is turned down too.
      if (!(size > own)) return false;
      undoAction?.captureWorkspaceSize(own);
      if (size > present) mainService.setGridSize(size, step);
      else state.lentRoom = { from: size, to: present };
      return true;
    },
    lendRoom(from) {
      // The present size is taken as the end of the loan, so the workspace must already be
      // enlarged when this is called.
      state.lentRoom = { from, to: graph.grid.getSize() };
    },
    takeBackRoom() {
      const present = graph.grid.getSize();
      // Asked before the loan is cleared, since withoutLentRoom reads it.
      const own = Services.mainService.withoutLentRoom(present);
      state.lentRoom = undefined;
      if (own !== present) Services.mainService.setGridSize(own, state.stepValue);
    },
    // A loan counts only while the size is exactly the one it led to; after any other resize the
    // size is returned as given.
    withoutLentRoom: (size) => (state.lentRoom?.to === size ? state.lentRoom.from : size),
    getGridSize: () => graph.grid.getSize(),
    getGridStep: () => graph.grid.getStep(),
    getViewportAmount: () => graph.grid.getViewports(),
    setViewportAmount(amount, isBorrowed) {
      // Read before showViews changes the amount. A call that is not borrowed forgets the earlier
      // number.
      state.viewsBefore = isBorrowed ? graph.grid.getViewports() : undefined;
      showViews(amount);
    },
    setViewportSize: (width, height) => viewport.setSize(width, height),
    getGridOrigin: () => new Vector3(0, graph.grid.getSize() / 2, 0),
    // The cube stands on the floor and is centred in x and z: a size of 200 reaches from -100 to
    // 100 there and from 0 to 200 in y.
    getWorldAlignBox() {
      const size = graph.grid.getSize();
      return new Box3(new Vector3(-size / 2, 0, -size / 2), new Vector3(size / 2, size, size / 2));
    },
    getGridIntersectionPlanes: (plane) => graph.grid.intersectionPlanes[plane],
    isGridIntersectionPlane: (object) => graph.grid.isIntersectionPlane(object),
  } satisfies Omit<Partial<MainService>, 'initGridSettings'> & { initGridSettings: unknown };
}
