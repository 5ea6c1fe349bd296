import type { Matrix4 } from 'three';
import type { PlainPoint, SceneObject } from '../../kernel/geometry/contracts';
import type { IslandFaces, ParameterValues, SeamData, Tutorial } from './tutorialModeService';

/** Names of parameters as the steps call them. */
export type ParameterLabels = Readonly<Record<string, string>>;

/** A recording as it stood at some moment; only the recorder reads it. */
export type TutorialSnapshot = object;

/** The tool of a step. */
type OfTool = [toolId: string, toolName: string, category: string];
/** A tool that is started, from where, and with which key. */
type StartedTool = [toolId: string, typeId: string, name: string, placement: string, hotKey: string, category: string];
type ChangedValues = [newValues: ParameterValues, previousValues: ParameterValues, labels?: ParameterLabels];

interface TutorialRecording {
  startTutorialRecording(): void;
  stopTutorialRecording(): void;
  finish(): void;
  reset(): void;
  setFromString(text: string, title?: string): Promise<void>;
  /** Ask this first: nothing below is called while it is false. */
  getTutorialRecordingStatus(): boolean;
  getActiveTutorial(): Tutorial | undefined;
  /** Turns what the user selected beforehand into steps. */
  registerSelectionChangeIfNeeded(force?: boolean): void;
  /** Takes the selection as it is, so that what a command selected is not recorded as the user's doing. */
  refreshCurrentSelectionMap(): void;
  refreshObjectsMap(): void;
  addObjectToTutorialMap(uuid: string): void;
  pickingModeChanged(): void;
  forceRecordPickingModeChange(): void;
  refreshLastPickingMode(): void;
  setTransformationDefaultParameters(parameters: ParameterValues): void;
  populateRenderingModesTogglers(smooth: () => void, culling: () => void, coloring: () => void): void;
  getUndoRedoData(
    withAlign?: boolean,
    withSnap?: boolean,
    withAddDetails?: boolean,
    withFreehand?: boolean,
  ): TutorialSnapshot;
  setFromUndoRedo(snapshot: TutorialSnapshot): Promise<void>;
}

interface RecordedTools {
  recordToolActivation(
    ...args: [
      ...StartedTool,
      checkSelection?: boolean,
      additionalData?: ParameterValues,
      selection?: unknown,
      noGroup?: boolean,
    ]
  ): void;
  recordToolFinalization(...args: [...OfTool, additionalData?: ParameterValues, selection?: unknown]): void;
  recordToolParameterChange(
    ...args: [...OfTool, ...ChangedValues, advanced?: boolean, place?: string, additionalData?: ParameterValues]
  ): void;
  recordObjectParameterChanged(
    ...args: [category: string, ...ChangedValues, place?: string, additionalData?: ParameterValues]
  ): void;
  recordToolPause(
    toolId: string,
    toolName: string,
    placement: string,
    hotKey: string,
    category: string,
    checkSelection?: boolean,
  ): void;
  recordToolResume(
    toolId: string,
    toolName: string,
    placement: string,
    hotKey: string,
    category: string,
    checkSelection?: boolean,
  ): void;
  recordPanelClose(panelTitle: string, category: string): void;
}

interface RecordedButtons {
  recordPressButton(
    buttonId: string,
    buttonName: string,
    phrase: string,
    hotKey: string | undefined,
    category: string,
    menu?: string,
    noGroup?: boolean,
  ): void;
  recordPressToolButton(
    buttonId: string,
    buttonName: string,
    phrase: string,
    category: string,
    place?: string,
    additionalData?: ParameterValues,
  ): void;
  recordPressObjectButton(buttonId: string, buttonName: string, phrase: string, category: string, uuid: string): void;
  recordPressPlaneButton(
    buttonId: string,
    buttonName: string,
    phrase: string,
    category: string,
    planeIndex: number,
    isBasicDrawing?: boolean,
    isCutWithPlane?: boolean,
  ): void;
  recordPressHotKey(hotKeyId: string, hotKeyName: string, phrase: string, category: string): void;
  recordImageLoad(kind: string, imageName: string, picture: string): void;
}

interface RecordedClicks {
  recordMouseClick(
    toolId: string,
    typeId: string,
    toolName: string,
    category: string,
    hitKind: 'object' | 'grid' | 'plane',
    uuid: string | undefined,
    point: PlainPoint,
    matrix?: Matrix4,
    additionalData?: ParameterValues,
    phrase?: string,
    ctrl?: boolean,
    shift?: boolean,
  ): void;
  recordMouseClickOnDetail(
    ...args: [...OfTool, uuid: string, detailType: string, additionalData?: ParameterValues, phrase?: string]
  ): void;
  recordMeasureValueTypedIn(
    toolId: string,
    typeId: string,
    toolName: string,
    category: string,
    labelId: string,
    measurementType: string,
    value: number,
    phrase?: string,
    noPhrase?: boolean,
  ): void;
  recordDetailDrag(
    ...args: [...OfTool, uuid: string, detailType: string, additionalData?: ParameterValues, phrase?: string]
  ): void;
  recordDragDetaileGizmo(toolId: string, toolName: string, additionalData?: ParameterValues, phrase?: string): void;
  recordDragCopy(offset: PlainPoint, fromGizmo: boolean, direction?: string): void;
  recordUpdateDrawingDrag(
    ...args: [...OfTool, previousIds: readonly number[], ids: readonly number[], offset: PlainPoint]
  ): void;
}

interface RecordedObjects {
  recordObjectRename(uuid: string, name: string, category: string): void;
  recordDoubleClickOnObject(category: string, uuid: string): void;
  recordDrawingProfileChange(...args: [...OfTool, uuid: string]): void;
  /** The reference is an object's uuid, "grid" or "origin". */
  recordReferenceObjectChange(
    toolId: string,
    typeId: string,
    toolName: string,
    reference: string,
    category: string,
    isTarget?: boolean,
  ): void;
  recordPlaneRename(
    planeIndex: number,
    name: string,
    isPlaneToSave: boolean,
    isBasicDrawing: boolean,
    isCutWithPlane: boolean,
    category: string,
  ): void;
  recordPlaneParameterChange(
    ...args: [
      ...OfTool,
      newValues: ParameterValues,
      previousValues: ParameterValues,
      labels: ParameterLabels,
      planeIndex: number,
      isBasicDrawing?: boolean,
      isCutWithPlane?: boolean,
    ]
  ): void;
  recordDrawingPlaneSelect(...args: [...OfTool, ...ChangedValues]): void;
  recordUnwrappingProfileSelect(...args: [...OfTool, ...ChangedValues]): void;
  recordDragToScene(
    kind: 'primitives' | 'scene',
    item: unknown,
    position: PlainPoint,
    additionalData?: ParameterValues,
    onPlane?: boolean,
  ): void;
}

/** Whole uses of tools, each turned into the steps that a learner has to repeat. */
interface RecordedToolUses {
  recordTransformation(
    ...args: [...OfTool, parameters: ParameterValues, direction: string, axes?: Readonly<Record<string, PlainPoint>>]
  ): void;
  recordToolChanges(
    ...args: [
      ...StartedTool,
      ...ChangedValues,
      skipActivation?: boolean,
      advanced?: boolean,
      additionalData?: ParameterValues,
      positionY?: boolean,
    ]
  ): void;
  recordCubeSelection(...args: [...StartedTool, newValues: ParameterValues, previousValues: ParameterValues]): void;
  recordBooleanChanges(
    ...args: [
      ...StartedTool,
      subtracted: Readonly<Record<string, boolean>>,
      keepSubtracted: boolean,
      uuids: readonly string[],
    ]
  ): void;
  recordShape(
    ...args: [
      ...StartedTool,
      segments: readonly unknown[],
      parameters: ParameterValues,
      defaults: ParameterValues,
      labels: ParameterLabels,
    ]
  ): void;
  recordGearCreation(...args: [...StartedTool, ...ChangedValues]): void;
  recordRevolveChanges(
    ...args: [
      ...StartedTool,
      newValues: ParameterValues,
      previousValues: ParameterValues,
      edgeId: number | undefined,
      uuid: string,
      nameLabels: ParameterLabels,
      valueLabels: ParameterLabels,
      drawEdge: boolean,
      firstPoint?: PlainPoint,
      secondPoint?: PlainPoint,
      gizmoOffsets?: unknown,
    ]
  ): void;
  recordMirrorChanges(
    ...args: [
      ...StartedTool,
      newValues: ParameterValues,
      previousValues: ParameterValues,
      lineData: unknown,
      pointData: unknown,
      planePoints: readonly PlainPoint[] | undefined,
      directionLabels: ParameterLabels,
    ]
  ): void;
  recordLoftChanged(
    ...args: [
      ...StartedTool,
      ...values: [newValues: ParameterValues, defaults: ParameterValues, labels: ParameterLabels],
      segments: readonly unknown[],
      order: readonly unknown[],
      rails: readonly unknown[],
      uuids: readonly string[],
      regions: unknown,
      convert?: boolean,
    ]
  ): void;
  recordBridgeChanged(
    ...args: [
      ...StartedTool,
      ...values: [newValues: ParameterValues, defaults: ParameterValues, labels: ParameterLabels],
      segments: readonly unknown[],
      order: readonly unknown[],
      uuids: readonly string[],
      regions: unknown,
    ]
  ): void;
  recordExtrusionAndMacro(
    ...args: [
      ...StartedTool,
      ...values: [newValues: ParameterValues, previousValues: ParameterValues, labels: ParameterLabels],
      macro: unknown,
      recordActivation?: boolean,
      applyAndContinue?: boolean,
      usesPath?: boolean,
      pathData?: unknown,
    ]
  ): void;
  recordMacro(macro: unknown, category: string): void;
  recordMacroEdit(previousMacro: unknown, macro: unknown, category: string): void;
  recordFollowPathText(
    tool: { id: string; typeId: string; getName(): string },
    newValues: ParameterValues,
    previousValues: ParameterValues,
    usesPath: boolean,
    pathData?: unknown,
    planePoints?: readonly PlainPoint[],
  ): void;
  recordImageTo3DChanges(
    toolId: string,
    typeId: string,
    name: string,
    hotKey: string,
    picture: string,
    pictureName: string,
    newValues: ParameterValues,
    defaults: ParameterValues,
    sizeDefaults: ParameterValues,
    labels: ParameterLabels,
  ): void;
}

interface RecordedMaterialsAndMeasures {
  recordColorChange(data: unknown, toolId: string, toolName: string, phrase: string, pickerId: string): void;
  recordApplyMap(map: { id: string; label: string }, kind: string, category: string): void;
  recordObjectImport(objects: readonly SceneObject[]): Promise<void>;
  recordUnwrappingSelection(islands: IslandFaces): void;
  recordUnwrappingSeamsChange(
    before: Readonly<Record<string, SeamData>>,
    after: Readonly<Record<string, SeamData>>,
  ): void;
  recordSeamsLoopChange(uuid: string, remove: boolean, loopEdgeId: number, loopFaceId: number): void;
  recordClickOnUnwrappedDetail(profileId: string, regionType: string, edgeId: number): void;
  recordMeasurementsPoints(
    toolId: string,
    typeId: string,
    toolName: string,
    mode: string,
    kind: 'length' | 'angle',
    first: unknown,
    second: unknown,
    third?: unknown,
  ): void;
  recordAnglePlaneAlign(
    mode: 'angle' | 'plane',
    previousParameters: ParameterValues,
    parameters: ParameterValues,
    origin: unknown,
    reference: unknown,
    offsets: PlainPoint,
  ): void;
  recordSetPlaneFromPoints(toolId: string, typeId: string, toolName: string, points: readonly PlainPoint[]): void;
  recordBevelRemoveFaceSelection(
    toolId: string,
    typeId: string,
    toolName: string,
    uuid: string,
    faces: Readonly<Record<number, boolean>>,
    selectedFaces: readonly number[],
    deleteSelected: boolean,
  ): void;
}

/** Records what the user does as the steps of a tutorial. */
export interface TutorialRecordService
  extends TutorialRecording,
    RecordedTools,
    RecordedButtons,
    RecordedClicks,
    RecordedObjects,
    RecordedToolUses,
    RecordedMaterialsAndMeasures {}

declare module '../core/services' {
  interface ServiceMap {
    tutorialRecordService: TutorialRecordService;
  }
}
