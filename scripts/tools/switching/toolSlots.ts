import type { Tool } from '../tool';
import type { ToolEnding } from '../toolEnumerations';
import type { PendingWork } from '../toolImplementation';
import type { ToolTypeRegistry } from './toolTypeRegistry';

/** What both slots for tools in progress can be asked; every question is false or empty while the slot is. */
export interface ToolSlot {
  chosen(): boolean;
  is(typeOrTool: string | ToolTypeRegistry | Tool, toolId?: string): boolean;
  chosenAndActive(): boolean;
  chosenAndCanUseNow(): boolean;
  isActive(): boolean;
  isInactive(): boolean;
  tryGetTool(): Tool | undefined;
  tryGetToolService(): object | undefined;
  tryGetTypeId(): string | undefined;
  tryGetId(): string | undefined;
  tryGetName(): string | undefined;
  tryGetCancellationName(): string | undefined;
  needsConfirmationOfSelectionClearing(): boolean;
  fullCameraSupportEnabled(): boolean;
}

/** The tool whose changes wait for a save. */
export interface ComplexTransform extends ToolSlot {
  /** Rejects when the save failed, with false when it was refused. The source tells where the user acted. */
  trySaveChanges(onError?: ((tool: Tool, error: unknown) => void) | string, source?: string): Promise<unknown>;
  /** Rejects with false when the tool refuses to be cancelled. */
  tryCancelChanges(source?: string): Promise<unknown>;
  cancelIfChosen(source?: string): Promise<unknown> | undefined;
  isSaving(): boolean;
  /** Ends with the save that runs, if there is one, whichever way that ends. */
  saveEnded(): Promise<void>;
  pendingWork(): PendingWork | undefined;
  /** It may go without a question: the user has changed nothing. */
  isUntouched(): boolean;
  /** What becomes of its work whatever the user answers. */
  onlyEnding(): ToolEnding | undefined;
  /** Makes the tool the working one again after another was used in between. */
  tryResume(): Promise<unknown>;
}

/** The tool that can be paused. */
export interface DynamicTransform extends ToolSlot {
  chosenAndPaused(): boolean;
  canPause(): boolean;
  isPaused(): boolean;
  tryPause(): Promise<unknown>;
  tryResume(openToolbar?: boolean): Promise<unknown>;
  tryPauseOrResume(): Promise<unknown>;
  tryMakeInactive(): Promise<unknown>;
  tryResumeIfPaused(openToolbar?: boolean): DynamicTransform;
  cancelIfChosen(source?: string): Promise<unknown> | undefined;
}

export interface ToolSlots {
  readonly complexTransform: ComplexTransform;
  readonly dynamicTransform: DynamicTransform;
}
