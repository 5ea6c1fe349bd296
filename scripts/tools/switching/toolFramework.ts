import type { SceneObject } from '../../../kernel/geometry/contracts';
import type { RegionParameters } from '../../../kernel/gizmos/regionParameters';
import type { EventManagerService } from '../../core/eventManagerService';
import type { UndoRedoMolecule } from '../../history/undoMolecule';
import type { ParametersFactory } from '../parameters/parametersFactory';
import { emptyStatistics, readSelection, type SelectionStatistics } from '../selectionStatistics';
import type { Tool } from '../tool';
import { type TransformationsBlockMode, TransformationsBlockModes } from '../toolEnumerations';
import type { ToolImplementation } from '../toolImplementation';
import { createTutorialFlags } from './tutorialSwitches';

/** What a playing or recorded tutorial allows of the tools. */
export interface TutorialFlags {
  playing: boolean;
  recording: boolean;
  activeStepType: string;
  expectedToolId: string;
  expectedPauseToolId: string;
  forceHighlightedToolId: string;
  expectedNonToolFeatureId: string;
}

/** What tools need of the rest of the editor. */
export interface ToolSurroundings {
  readonly events: EventManagerService;
  /** The text of a dictionary key. */
  text(key: string): string;
  findImplementation(serviceOrName: object | string): ToolImplementation;
  hotKeyName(hotKeyId: string): string;
  readonly parametersFactory: ParametersFactory;
  selectedObjects(): readonly SceneObject[];
  sceneObjects(): readonly SceneObject[];
  regionParameters(): RegionParameters;
  isInRegionMode(): boolean;
  isAnimationRecorded(): boolean;
  objectSelectionTool(): Tool | undefined;
  renderingMode(): string;
  hideSidebarTab(): void;
  hideDynamicSidebarTab(): void;
  returnToObjectSelection(): Promise<unknown>;
  /** The tool's name as its type words it for questions about unsaved work. */
  nameForCancellation(tool: Tool): string;
  nameForHistory(tool: Tool): string;
  rememberAsLastOfItsType(tool: Tool): void;
}

/** A drawing that the user gives up for a change of its objects. */
export interface DrawingReset {
  readonly objects: readonly SceneObject[];
  /** The newest of the history at that time: without another one after it, nothing has changed. */
  readonly lastStep: UndoRedoMolecule | undefined;
}

/** The one state that all tools share. */
export interface ToolFramework {
  activeTool: Tool | undefined;
  explicitSaveTool: Tool | undefined;
  dynamicTool: Tool | undefined;
  lastUsedTool: Tool | undefined;
  transformationsBlockMode: TransformationsBlockMode;
  /** To be done when the tool in use is applied. */
  drawingReset: DrawingReset | undefined;
  readonly isAnimationRecordingInProgress: boolean;
  readonly tutorial: TutorialFlags;
  readonly statistics: SelectionStatistics;
  refreshSelectionStatistics(): void;
  /** How many lines the selected sketch has right now; 0 for solids. */
  getSelectedProfileComplexity(): number;
  readonly surroundings: ToolSurroundings;
}

/** The framework at the start of the page; its statistics follow whatever changes the selection. */
export function createToolFramework(surroundings: ToolSurroundings): ToolFramework {
  const readNow = () =>
    readSelection(surroundings.selectedObjects(), surroundings.regionParameters(), surroundings.isInRegionMode());
  const framework: ToolFramework = {
    activeTool: undefined,
    explicitSaveTool: undefined,
    dynamicTool: undefined,
    lastUsedTool: undefined,
    transformationsBlockMode: TransformationsBlockModes.None,
    drawingReset: undefined,
    tutorial: createTutorialFlags(),
    statistics: emptyStatistics(),
    surroundings,
    get isAnimationRecordingInProgress() {
      return surroundings.isAnimationRecorded();
    },
    refreshSelectionStatistics: () => void Object.assign(framework.statistics, readNow()),
    getSelectedProfileComplexity: () => readNow().profileComplexity,
  };
  const { Central, Edit } = surroundings.events;
  const subscriber = surroundings.events.getSubscriber('services/toolsAPI').useInstantPipeline();
  const refresh = () => framework.refreshSelectionStatistics();
  Central.SelectedObjectsLengthChanged.subscribe(subscriber, refresh);
  Central.RegionSelectionChanged.subscribe(subscriber, refresh);
  Central.EnableSelectionMode.subscribe(subscriber, refresh);
  Central.SceneUpdated.subscribe(subscriber, refresh);
  Central.UndoRedoUsed.subscribe(subscriber, refresh);
  Edit.SelectedObjectsDeleted.subscribe(subscriber, refresh);
  return framework;
}
