/*
 * Declares which signals exist and what each broadcast carries, once as types and once as data.
 * EventMap ties a dotted path to its tuple of arguments, while SIGNAL_PATHS repeats the paths
 * grouped by first segment, because types are gone at run time and the event service needs names
 * to loop over. Categories and ListedPath turn that list back into a union, which
 * listedPathsAreComplete compares with SignalPath in both directions. Adding, renaming or dropping
 * a signal therefore means changing the map and the list together. The imports are types only, so
 * loading this module pulls in no other.
 */
import type { Units } from '../../kernel/base/units';
import type { GridXYZ3 } from '../../kernel/scene/gridXYZ3';
import type { ViewCamera } from '../../kernel/scene/viewCamera';
import type { SceneUpdateReason } from './sceneUpdateReasons';

/** Every signal with the arguments of its broadcast, in order. */
export interface EventMap {
  'ApplicationTools.ComplexTransformConfirmed': [tool?: unknown];
  'ApplicationTools.ManualStatisticUpdateHappened': [statistics?: unknown];
  'ApplicationTools.ParametersChanged': [tool: unknown, parameter: unknown, name: string, value: unknown];
  'ApplicationTools.StateChanged': [
    typeId?: string,
    toolId?: string,
    activeTool?: unknown,
    explicitSaveTool?: unknown,
    dynamicTool?: unknown,
    state?: unknown,
  ];

  'Central.AnimationsAmountChanged': [];
  'Central.Application.Loaded': [];
  'Central.CancelToolStroke': [strokeCount?: number];
  'Central.ColorSelectedFromObject': [color: string, objectId: string, point: unknown];
  'Central.CurrentSceneChanged': [token: unknown, name: string];
  'Central.DictionariesLoaded': [];
  'Central.DictionarySelected': [];
  'Central.DimensionsAmountChanged': [];
  'Central.EnableMultipleObjectsHotkeyChanged': [value: boolean | string];
  'Central.EnableSelectionMode': [mode: 'object' | 'region'];
  'Central.Error': [error: unknown];
  'Central.HideProjectsList': [];
  'Central.InvokeDimensionsScale': [];
  'Central.LightsChanged': [];
  'Central.ManualGizmoPositionPicked': [];
  'Central.OpenHelpTour': [flag?: boolean];
  'Central.OrientationChanged': [];
  'Central.PickingModeChanged': [mode: string];
  'Central.RegionSelectionChanged': [objectId?: string];
  'Central.ResetScenePagination': [];
  'Central.RotationCubePositionChanged': [mode: unknown];
  'Central.SaveSettingsChanged': [];
  'Central.SceneUpdated': [reason?: SceneUpdateReason];
  'Central.SelectedObjectsLengthChanged': [count: number, kind?: 'none' | 'object'];
  'Central.SelectionUpdated': [];
  'Central.StartNotificationCheck': [];
  'Central.StopNotificationCheck': [];
  'Central.UndoRedoToolStrokesAmountChanged': [];
  'Central.UndoRedoUsed': [action?: unknown];
  'Central.UpdateDrawingMaterialResolution': [];
  'Central.VisibilityUpdated': [reason?: SceneUpdateReason];
  'Central.Window.Close': [];
  'Central.WorkspaceSettingsApplied': [settings: unknown];

  'Drawing.DrawingColorChanged': [color: unknown, flag?: boolean];
  'Drawing.DrawingPlanesChanged': [];
  'Drawing.DrawingStateChange': [state?: unknown];

  'Edit.SelectedObjectsDeleted': [];

  'File.Scene.RefreshSceneGraph': [reason?: false | 'lightToggle'];

  'GUI.ContextChanged': [];
  'GUI.ContextNeedsUpdate': [];
  'GUI.HotkeysConfurationUpdated': [];
  'GUI.MenuUpdated': [];
  'GUI.ToolbarUpdated': [toolbar: string];

  'Localization.DictionariesLoaded': [];
  'Localization.DictionarySelected': [];

  'Preferences.DefaultContentStorageChanged': [storage: string];
  'Preferences.GizmoSizeChanged': [size: string];
  'Preferences.GridDimensionChanged': [grid: GridXYZ3];
  'Preferences.HelperSizeChanged': [size: string];
  'Preferences.InverseMouseclickBehaviorChanged': [value: boolean];
  'Preferences.PreferenceColorsChanged': [];
  'Preferences.ShowPositionSizeChanged': [value: boolean];
  'Preferences.ThemeSettingsChanged': [];
  'Preferences.ToggleLightMode': [];
  'Preferences.UnitsChanged': [units: Units];

  'Region.CubeSelectionUpdated': [];
  'Region.ExtrusionUpdated': [];
  'Region.LoopSelectionFirstPick': [];
  'Region.LoopSelectionSecondPick': [count: number, firstPick: number, secondPick: number];
  'Region.ReshapeManualSelectionChanged': [];
  'Region.ReshapeSelectionChanged': [];

  'Selection.LassoSelectionToggled': [on: boolean];
  'Selection.MarqueeSelectionToggled': [on: boolean];

  'Transformation.CameraModeChanged': [mode?: string];
  'Transformation.CameraTransformationActive': [active: boolean];
  'Transformation.CameraTransformed': [nothing: undefined, camera: ViewCamera, first?: boolean, second?: boolean];
  'Transformation.ObjectTransformationCompleted': [flagOrObjectId?: boolean | string];
  'Transformation.ObjectTransformationRunning': [axis: string | undefined, source: 'gizmo', kind: string];
  'Transformation.ObjectTransformedFromDetailsPanel': [];
  'Transformation.UpdateTransformationValue': [];

  'Tutorial.AvailableParametersChanged': [];
  'Tutorial.AvailableUnwrappingSelectionChanged': [];
  'Tutorial.InvokePlaneButtonPressFromAutoPlay': [value?: unknown];
  'Tutorial.InvokePlaneRenameFromAutoPlay': [value?: unknown];
  'Tutorial.InvokeSegmentDragFromAutoPlay': [value?: unknown];
  'Tutorial.InvokeSegmentSelectFromAutoPlay': [value?: unknown];
  'Tutorial.SetObjectParametersFromAutoPlay': [];
  'Tutorial.SetPlaneParametersFromAutoPlay': [];
  'Tutorial.SetSegmentParametersFromAutoPlay': [];
  'Tutorial.SetToolParametersFromAutoPlay': [];
  'Tutorial.TutorialActiveStepChanged': [];
  'Tutorial.TutorialLoaded': [];
  'Tutorial.TutorialPlayingStatusChanged': [status?: unknown];
  'Tutorial.TutorialRecordingStatusChanged': [status?: unknown];
  'Tutorial.TutorialStepAmountChanged': [];

  'View.GiveViewParameter': [view: string];
  'View.LoadHelpCenter': [];
  'View.RenderingModeChanged': [mode: string];
  'View.RenderingStateChanged': [];

  'Viewport.DimensionsChanged': [width: number, height: number];
  'Viewport.ViewAmountChanged': [];
}

/**
 * Follows the map by itself, so a new key is at once a valid path. Each dot opens a level:
 * "Central.Window.Close" hangs as Close in Window in Central. No path may be the beginning of
 * another, since a signal "Central.Window" would take the place of the branch that holds Close.
 * The last segment also names the wrapper on the events object, so two paths that end alike, such
 * as "Central.DictionarySelected" and "Localization.DictionarySelected", have to be listed in
 * WITHOUT_WRAPPER there, or the one later in SIGNAL_PATHS would replace the wrapper of the
 * earlier.
 */
export type SignalPath = keyof EventMap;

/** The signals as they hang in the tree; a name missing here or there is an error of the type check. */
export const SIGNAL_PATHS = {
  ApplicationTools: ['ComplexTransformConfirmed', 'ManualStatisticUpdateHappened', 'ParametersChanged', 'StateChanged'],
  Central: [
    'AnimationsAmountChanged',
    'Application.Loaded',
    'CancelToolStroke',
    'ColorSelectedFromObject',
    'CurrentSceneChanged',
    'DictionariesLoaded',
    'DictionarySelected',
    'DimensionsAmountChanged',
    'EnableMultipleObjectsHotkeyChanged',
    'EnableSelectionMode',
    'Error',
    'HideProjectsList',
    'InvokeDimensionsScale',
    'LightsChanged',
    'ManualGizmoPositionPicked',
    'OpenHelpTour',
    'OrientationChanged',
    'PickingModeChanged',
    'RegionSelectionChanged',
    'ResetScenePagination',
    'RotationCubePositionChanged',
    'SaveSettingsChanged',
    'SceneUpdated',
    'SelectedObjectsLengthChanged',
    'SelectionUpdated',
    'StartNotificationCheck',
    'StopNotificationCheck',
    'UndoRedoToolStrokesAmountChanged',
    'UndoRedoUsed',
    'UpdateDrawingMaterialResolution',
    'VisibilityUpdated',
    'Window.Close',
    'WorkspaceSettingsApplied',
  ],
  Drawing: ['DrawingColorChanged', 'DrawingPlanesChanged', 'DrawingStateChange'],
  Edit: ['SelectedObjectsDeleted'],
  File: ['Scene.RefreshSceneGraph'],
  GUI: ['ContextChanged', 'ContextNeedsUpdate', 'HotkeysConfurationUpdated', 'MenuUpdated', 'ToolbarUpdated'],
  Localization: ['DictionariesLoaded', 'DictionarySelected'],
  Preferences: [
    'DefaultContentStorageChanged',
    'GizmoSizeChanged',
    'GridDimensionChanged',
    'HelperSizeChanged',
    'InverseMouseclickBehaviorChanged',
    'PreferenceColorsChanged',
    'ShowPositionSizeChanged',
    'ThemeSettingsChanged',
    'ToggleLightMode',
    'UnitsChanged',
  ],
  Region: [
    'CubeSelectionUpdated',
    'ExtrusionUpdated',
    'LoopSelectionFirstPick',
    'LoopSelectionSecondPick',
    'ReshapeManualSelectionChanged',
    'ReshapeSelectionChanged',
  ],
  Selection: ['LassoSelectionToggled', 'MarqueeSelectionToggled'],
  Transformation: [
    'CameraModeChanged',
    'CameraTransformationActive',
    'CameraTransformed',
    'ObjectTransformationCompleted',
    'ObjectTransformationRunning',
    'ObjectTransformedFromDetailsPanel',
    'UpdateTransformationValue',
  ],
  Tutorial: [
    'AvailableParametersChanged',
    'AvailableUnwrappingSelectionChanged',
    'InvokePlaneButtonPressFromAutoPlay',
    'InvokePlaneRenameFromAutoPlay',
    'InvokeSegmentDragFromAutoPlay',
    'InvokeSegmentSelectFromAutoPlay',
    'SetObjectParametersFromAutoPlay',
    'SetPlaneParametersFromAutoPlay',
    'SetSegmentParametersFromAutoPlay',
    'SetToolParametersFromAutoPlay',
    'TutorialActiveStepChanged',
    'TutorialLoaded',
    'TutorialPlayingStatusChanged',
    'TutorialRecordingStatusChanged',
    'TutorialStepAmountChanged',
  ],
  View: ['GiveViewParameter', 'LoadHelpCenter', 'RenderingModeChanged', 'RenderingStateChanged'],
  Viewport: ['DimensionsChanged', 'ViewAmountChanged'],
} as const satisfies { readonly [category: string]: readonly string[] };

/**
 * Works only because the list is declared "as const", which keeps each name as a literal:
 * Categories['Edit'] is the tuple with the one entry 'SelectedObjectsDeleted'. The "satisfies"
 * beside it checks the shape without widening those literals. Were the list annotated with a
 * general type, or the "as const" dropped, its names would become plain string, ListedPath would
 * cover any text after the dot, and the comparison below would fail, as such a union no longer
 * fits into SignalPath.
 */
type Categories = typeof SIGNAL_PATHS;
/**
 * Builds the paths category by category and then joins them by indexing with all the keys.
 * Viewport yields 'Viewport.DimensionsChanged' and 'Viewport.ViewAmountChanged'; a single template
 * over all categories and all names would also pair strangers, such as 'Edit.ViewAmountChanged'. A
 * name with a dot keeps it, so Scene.RefreshSceneGraph under File becomes
 * 'File.Scene.RefreshSceneGraph'. A union holds no duplicates, so a name listed twice in one
 * category passes the comparison unnoticed, and the event service would then hang a second signal
 * over the first.
 */
type ListedPath = { [C in keyof Categories]: `${C}.${Categories[C][number]}` }[keyof Categories];

/** Both lists hold the same names, or this line does not compile. */
export const listedPathsAreComplete: [SignalPath, ListedPath] extends [ListedPath, SignalPath] ? true : never = true;
