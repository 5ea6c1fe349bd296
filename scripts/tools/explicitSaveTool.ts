import type { Geometry, ProfileGeometry, SceneObject } from '../../kernel/geometry/contracts';
import type { UndoRedoOperation } from '../history/undoRedoOperation';
import type { LongOperationState } from '../ui/longOperationState';
import type { Tool } from './tool';

/** One object of the tool, with what it was when the tool opened. */
export interface ToolTarget {
  readonly object: SceneObject;
  /** Read it, never write into it: every preview starts here. */
  readonly original: Geometry | ProfileGeometry;
}

export interface Computation {
  readonly tool: Tool;
  readonly targets: readonly ToolTarget[];
  /** The tool's parameters by name. */
  readonly parameters: Readonly<Record<string, unknown>>;
  readonly progress: LongOperationState;
}

/** Puts a computed result into the objects, which stand as they did when the tool opened. */
export type ApplyResult = () => unknown;

/** What a tool whose changes wait for a save has to tell; everything else is done for it. */
export interface ExplicitSaveToolDefinition {
  /** The objects that the tool changes; the selected ones when absent. */
  objects?(tool: Tool): readonly SceneObject[];
  /** Computes from the originals without touching the scene. Outdated results are thrown away. */
  compute(computation: Computation): ApplyResult | Promise<ApplyResult>;
  /** Fields of the tool's own for its panel. */
  panelFields?(tool: Tool): object;
  /** Each changed parameter is a step that can be undone while the tool is open. */
  recordsStrokes?: boolean;
  /** What the progress dialog says. */
  progressText?: string;
  /** Adds to the history step what goes beyond the objects: new ones, removed ones. */
  completing?(undoUsage: UndoRedoOperation, tool: Tool): unknown;
  /** Runs before everything is put back: gives up what the tool itself has opened. */
  canceling?(tool: Tool): unknown;
}

/** The members that the panels of all these tools share. */
export interface ExplicitSavePanelModel {
  tool: {
    preview(): Promise<unknown>;
    saveSettings(): Promise<unknown>;
    cancel(): Promise<unknown>;
    submitForm(): Promise<unknown>;
  };
  /** False while the tool is still active after the attempt to save. */
  finalizeCallback(): Promise<boolean>;
  closeCallback(): Promise<unknown>;
  showPreviewButton: boolean;
  isTutorialPlaying: boolean;
}
