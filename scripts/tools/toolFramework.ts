import type { SceneObject } from '../../kernel/geometry/contracts';
import type { EventManagerService } from '../core/eventManagerService';
import type { ParametersFactory } from './parametersFactory';
import type { SelectionStatistics } from './selectionStatistics';
import type { Tool } from './tool';
import type { TransformationsBlockMode } from './toolEnumerations';
import type { ToolImplementation } from './toolImplementation';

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
  selectedObjects(): readonly SceneObject[];
  sceneObjects(): readonly SceneObject[];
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

/** The one state that all tools share. */
export interface ToolFramework {
  activeTool: Tool | undefined;
  explicitSaveTool: Tool | undefined;
  dynamicTool: Tool | undefined;
  lastUsedTool: Tool | undefined;
  transformationsBlockMode: TransformationsBlockMode;
  isAnimationRecordingInProgress: boolean;
  readonly tutorial: TutorialFlags;
  readonly statistics: SelectionStatistics;
  refreshSelectionStatistics(): void;
  readonly parametersFactory: ParametersFactory;
  readonly surroundings: ToolSurroundings;
}
