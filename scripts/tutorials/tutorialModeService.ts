import type { PlainPoint } from '../../kernel/geometry/contracts';

/** A tutorial document. */
export interface Tutorial {
  readonly _activeStep: number;
  readonly _stepAmount: number;
}

export interface TutorialStep {
  type: string;
  stepData: Readonly<Record<string, unknown>>;
  selection: unknown;
}

export interface ActiveTutorialStep {
  title: string;
  stepDescription: string;
  actionType: string;
  detailsDescription: string;
  currentStep: number;
  currentGroup: number;
  currentGroupStep: number;
  stepAmount: number;
  data: TutorialStep;
}

export type TutorialStepTexts = Pick<
  ActiveTutorialStep,
  'title' | 'stepDescription' | 'actionType' | 'detailsDescription'
>;

/** A value that the active step asks for, and whether the user has given it already. */
export interface ExpectedParameter {
  value: unknown;
  validated: boolean;
}

export type ExpectedParameters = Readonly<Record<string, ExpectedParameter>>;
export type ParameterValues = Readonly<Record<string, unknown>>;
export type RegionKind = 'vertex' | 'edge' | 'face' | 'polygon' | 'part' | 'arc' | 'spline' | 'material';
/** The seams of one object by edge id. */
export interface SeamData {
  seamEdgeMap: Readonly<Record<number, true>>;
}

/** Per island its faces that are selected. */
export type IslandFaces = Readonly<Record<number, Readonly<Record<number, boolean>>>>;

interface TutorialPlaying {
  startLoadedTutorial(text: string, version?: unknown): Promise<void>;
  setFromString(text: string): void;
  finish(silent?: boolean): Promise<void>;
  isStringDataCorrect(text: string): boolean;
  /** Ask this first: the questions below have answers only while a tutorial plays. */
  isTutorialMode(): boolean;
  getActiveTutorial(): Tutorial | undefined;
  getActiveStep(): ActiveTutorialStep | null;
  getActiveStepType(): string | undefined;
  getStepPreviewData(step: number, group: number, groupStep: number): TutorialStepTexts | null;
  getTutorialImageData(): Promise<{ name: string; src: string } | undefined>;
  loadTutorialObjects(): Promise<void>;
  /** The caller has judged the action. */
  stepCompleted(): void;
  refreshObjectsMap(): void;
  addObjectToTutorialMap(uuid: string): void;
  removeLastObjectFromMap(): void;
  /** The cube in the view that shows where to click or to drop. */
  showPreviewCube(point: PlainPoint): void;
  hidePreviewCube(): void;
  highlightCube(): void;
  cleanCubeHighlight(): void;
  setSegmentsNamesMap(names: Readonly<Record<string, string>>): void;
  skipNextToolActivationValidation(): void;
  refreshSelectionParameters(): void;
  getAdditionalData(): ParameterValues | null;
  getMouseClickAdditionalData(): ParameterValues | null;
}

/** Whether the active step asks for an action, before it happens. */
interface TutorialQuestions {
  isToolActivateAvailable(toolId: string): boolean;
  getAvailableArcModeId(): string | undefined;
  isToolFinalizeAvailable(toolId: string): boolean;
  getAvailableParameters(macro?: boolean): ExpectedParameters | undefined;
  isObjectParameterChangeAvailable(name: string): boolean;
  getAvailableGizmoDirection(): string | undefined;
  canObjectBeSelected(uuid: string): boolean;
  canObjectBeDeselected(uuid: string): boolean;
  isDeselectAllObjectsAvailable(): boolean;
  canRegionBeSelected(kind: RegionKind, id: number): boolean;
  canRegionBeDeselected(kind: RegionKind, id: number): boolean;
  filterRegionsForSelect(kind: RegionKind, ids: readonly number[]): number[];
  filterRegionsForDeselect(kind: RegionKind, ids: readonly number[]): number[];
  isDeselectAllRegionsAvailable(): boolean;
  isPickingModeChangeAvailable(name: string): boolean;
  isButtonPressAvailable(buttonId: string): boolean;
  isApplyMapAvailable(map: { id: string }, mapType: string): boolean;
  isObjectButtonPressAvailable(buttonId: string, uuid: string): boolean;
  canHotKeyBeUsed(hotKeyId: string): boolean;
  isPanelCloseAvailable(panelTitle: string): boolean;
  isMouseClickAvailable(point: PlainPoint): boolean;
  isMouseActionAvailable(): boolean;
  isCtrlAltStatusCorrect(isDown: boolean): boolean;
  isShiftStatusCorrect(isDown: boolean): boolean;
  getMouseClickPoint(): PlainPoint | undefined;
  getMouseClickNormals(): readonly PlainPoint[] | undefined;
  isMouseClickOnDetailAvailable(uuid: string, detailType: string, id: number): boolean;
  canMeasureLabelBeUsed(labelId: string): boolean;
  isMeasureValueCorrect(labelId: string, value: number): boolean;
  canObjectBeRenamed(uuid: string): boolean;
  isDoubleClickOnObjectAvailable(uuid: string): boolean;
  isDragToSceneAvailable(kind: 'primitives' | 'scene', id: string): boolean;
  canObjectBeDraged(uuid: string): boolean;
  isDragToPositionAvailable(position: PlainPoint): boolean;
  canDrawingProfileBeSelected(uuid: string): boolean;
  canPlaneBeRenamed(planeIndex: number): boolean;
  canPlaneToSaveBeRenamed(planeIndex: number): boolean;
  isAddStepOrSegmentAvailable(toolId: string): boolean;
  canUpdateDrawingVertexBeSelected(vertexId: number): boolean;
  canUpdateDrawingVertexBeDeselected(vertexId: number): boolean;
  getUpdateDrawingDelta(): PlainPoint | undefined;
  canUnwrappingRegionBeSelected(island: number, faceId: number): boolean;
  getAvailableUnwrappingSelection(): IslandFaces | undefined;
  canSeamBeEdit(uuid: string, edgeId: number, seams: SeamData): boolean;
  /** -1 when no loop is asked for. */
  getFaceIdForLoopSeamsSelection(): number;
  isMouseClickOnUnwrappedDetailAvailable(island: number, kind: 'edge', edgeId: number): boolean;
  isDragCopyAvailable(fromGizmo: boolean, direction?: string): boolean;
  getDragCopyDelta(): PlainPoint | undefined;
  isDragCopyCorrect(delta: PlainPoint, fromGizmo: boolean, direction?: string): boolean;
  isObjectReferenceChangeAvailable(): boolean;
  getAvailableReferenceObjectUUID(): string | undefined;
}

/** What the user has done; a report that matches the active step completes it. */
interface TutorialReports {
  validateToolActivation(featureId: string): void;
  validateToolPause(toolId: string): void;
  validateToolResume(toolId: string): void;
  validateParameters(values: ParameterValues, tolerant?: boolean, macro?: boolean): boolean;
  validateBooleanParameters(keepSubtracted: boolean, chosen: Readonly<Record<string, boolean>>): boolean;
  validateToolRegionSelection(
    uuid: string,
    polygons: readonly number[],
    faces: readonly number[],
    edges: readonly number[],
    splines: readonly number[],
    arcs: readonly number[],
    vertices: readonly number[],
  ): boolean;
  /** The switches of the scene's list, by which a tutorial restores how objects were drawn. */
  populateRenderingModesTogglers(smooth: () => void, culling: () => void, coloring: () => void): void;
  validateButtonPress(buttonId: string): void;
  validateApplyMap(map: { id: string }, mapType: string): void;
  validateObjectButtonPress(buttonId: string, uuid: string): void;
  validateHotKeyPress(hotKeyId: string): void;
  validatePanelClose(panelTitle: string): void;
  validateMouseClick(point: PlainPoint): void;
  validateMouseClickOnDetail(detailType: string, id: number): void;
  validateDragDetail(detailType: string, id: number): void;
  validateDetailGizmoDrag(): void;
  validateMeasurementValue(labelId: string, value: number): void;
  validateObjectRename(uuid: string, name: string): void;
  validateDoubleClickOnObject(uuid: string): void;
  validateDragObjectToScene(position: PlainPoint): boolean;
  validateDrawingProfileSelect(uuid: string): void;
  validatePlaneRename(planeIndex: number, name: string): void;
  stepOrSegmentAdded(): void;
  validateSegmentIndices(order: readonly string[]): boolean;
  validateSegmentSelection(segments: readonly { _ID: string | number; selected: boolean }[]): void;
  validateUpdateDrawingSelection(vertexIds: readonly number[]): void;
  validateUpdateDrawingDelta(delta: PlainPoint): boolean;
  validateUnwrappingSelection(islands: IslandFaces): boolean;
  validateSeamsSelection(seams: Readonly<Record<string, SeamData>>): boolean;
  validateSeamsLoopSelection(uuid: string, loopEdgeId: number, wasSeam: boolean): void;
  validateClickOnUnwrappedDetail(island: number, kind: 'edge', edgeId: number): void;
  validateObjectReference(uuid: string): void;
}

/** Plays tutorials: tools ask it before they act, and tell it what was done. */
export interface TutorialModeService extends TutorialPlaying, TutorialQuestions, TutorialReports {}

declare module '../core/services' {
  interface ServiceMap {
    tutorialModeService: TutorialModeService;
  }
}
