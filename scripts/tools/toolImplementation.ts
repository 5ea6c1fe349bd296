import type { Parameter } from './parameters/parameter';
import type { Tool } from './tool';
import type { UntriedObjects } from './toolBackup';
import type { QuickApplyImplementation, TransformationsBlockMode } from './toolEnumerations';

/** What the user would miss of a tool: a result that it shows by itself, or what the user has made with it. */
export type PendingWork = 'nothing' | 'shown' | 'changed';

/** How a service tells that its `saveChanges` has ended, with the error when it failed. */
export type SaveCallback = (tool: Tool, error?: unknown) => void;

/**
 * What a service may offer to carry out a tool; every hook is optional. A hook may return nothing, a value or a
 * promise; throwing, rejecting or returning an error makes the operation fail and leaves the tool as it was.
 */
export interface ToolImplementation {
  /** Returns `ToolActivationDeclined` to refuse. */
  activate?(tool: Tool, wasPaused: boolean): unknown;
  deactivate?(tool: Tool): unknown;
  cancelChanges?(tool: Tool): unknown;
  /**
   * Ends only when the callback is called through `tool.invokeCallback`. A save that is refused, or that failed and has
   * told the user itself, rejects with false: the tool then stays open.
   */
  saveChanges?(tool: Tool, callback: SaveCallback): unknown;
  /**
   * Without changes it ends without a question. Strokes count as changes anyway, so that a tool needs this only for what
   * it doesn't record as strokes.
   */
  pendingWork?(): PendingWork;
  /** What it tries in the scene: a save that comes meanwhile must not store that, and an export asks first. */
  findUntried?(): UntriedObjects | undefined;
  /** Ends its wait for a click in the view; false when there was none. */
  stopPicking?(): boolean;
  pause?(tool: Tool): unknown;
  resume?(tool: Tool): unknown;
  makeInactive?(tool: Tool): unknown;
  performInstantApply?(tool: Tool, ...args: never[]): unknown;
  readonly quickApply?: typeof QuickApplyImplementation;
  invertOperand?(tool: Tool): unknown;
  /** Called with the tool alone when several parameters changed at once. */
  parametersUpdated?(tool: Tool, parameter?: Parameter, name?: string, value?: unknown): void;
  /** The model that the tool's panel binds to. */
  createUIModel?(tool: Tool): object | Promise<object>;
  makeUndoForStroke?(tool: Tool, stroke: unknown, data: unknown): unknown;
  makeRedoForStroke?(tool: Tool, stroke: unknown, data: unknown): unknown;
  performIncreaseOrDecreaseCommand?(tool: Tool, step: number): unknown;
  openRelatedToolbar?(tool: Tool, argument: unknown): unknown;
  /** Objects were picked with the right button while the tool is active. */
  selectedByRightClick?(tool: Tool): void;
  /** Takes over the delete command while the tool is active; true when it was handled. */
  handleDeleteCommand?(tool: Tool, argument: unknown): boolean;
  handleDeleteAllCommand?(tool: Tool, argument: unknown): boolean;
  readonly activeTransformationsBlockMode?: TransformationsBlockMode;
  readonly pausedTransformationsBlockMode?: TransformationsBlockMode;
}
