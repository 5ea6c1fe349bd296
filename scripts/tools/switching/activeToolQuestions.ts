import type { LocalizationService } from '../../core/localizationService';
import type { Tool } from '../tool';
import {
  ApplyBasedToolsRelations,
  DeletionModes,
  KnownToolsTypes,
  TransformationsBlockModes,
} from '../toolEnumerations';
import type { ActiveToolQuestions, BlockedCommands, ToolsState } from '../toolsAPI';
import type { ToolFramework } from './toolFramework';
import type { ToolTypeCondition } from './toolTypeRegistry';

/** What others ask before they change the selection, the view or the scene under a tool. */
export function createActiveToolQuestions(
  framework: ToolFramework,
  conditions: Readonly<Record<string, ToolTypeCondition>>,
  localization: LocalizationService,
): ActiveToolQuestions {
  const toolInUse = () => framework.explicitSaveTool ?? framework.activeTool;
  const isTrueOfEither = (question: (tool: Tool) => boolean) =>
    [framework.activeTool, framework.explicitSaveTool].some((tool) => !!tool && question(tool));

  const askActiveTool = (operation: string, question: (tool: Tool) => boolean) => {
    if (framework.activeTool) return question(framework.activeTool);
    globalThis.reportAppError(`No active tool at  toolsAPI.${operation} call!!`);
    return false;
  };
  const nameInUse = () => toolInUse()?.getNameForCancellation() ?? '';
  const getAPIState = (): ToolsState => ({
    isAnythingSelected: framework.statistics.selectedCount > 0,
    isSelectionUsableForRegionPicking: framework.statistics.selectedCount === 1,
  });

  return {
    activeTool: () => framework.activeTool,
    activeToolId: () => framework.activeTool?.id,
    activeToolTypeId: () => framework.activeTool?.typeId,
    activeToolName: () => framework.activeTool?.getName(),
    activeContextId: () => toolInUse()?.getAssignedContext() ?? '',
    activeContextIs: (contextId) => toolInUse()?.getAssignedContext() === contextId,
    activeToolIs: (toolId) => framework.activeTool?.id === toolId,
    getActiveTransformationId: () => framework.activeTool?.getTransformationId() ?? '',
    getLastUsedTool: () => framework.lastUsedTool,
    getAPIState,
    broadcastToolsAPIState() {
      const { activeTool, explicitSaveTool, dynamicTool } = framework;
      framework.surroundings.events.applicationToolsStateChanged(
        activeTool?.typeId,
        activeTool?.id,
        activeTool,
        explicitSaveTool,
        dynamicTool,
        getAPIState(),
      );
    },
    requestCurrentStatus(callback) {
      const { activeTool, explicitSaveTool } = framework;
      callback(activeTool?.typeId, activeTool?.id, activeTool, explicitSaveTool);
    },
    showSaveCancel: () => !!framework.explicitSaveTool,
    showPauseResume: () => !!framework.explicitSaveTool?.canPause(),
    checkToolsCondition: (callback) => callback(conditions),
    checkPickingModeAvailability: () => !framework.explicitSaveTool && framework.statistics.selectedCount === 1,
    isObjectAutoSelectionOnUIActionsEnabled: () =>
      !isTrueOfEither((tool) => !tool.isAutoSelectionOnUIActivitiesEnabled()),
    isRightClickSelectionEnabled() {
      const { activeTool, explicitSaveTool, dynamicTool } = framework;
      if (explicitSaveTool && !explicitSaveTool.isGPUSelectionEnabled()) return false;
      if (!activeTool) return true;
      return activeTool === dynamicTool ? dynamicTool.isPaused() : activeTool.isGPUSelectionEnabled();
    },
    activeToolNeedsConfirmationOfSelectionClearing: () =>
      !!framework.activeTool?.confirmationOfSelectionClearingIsRequired(),
    isInComplexSelectionTool: () => framework.explicitSaveTool?.typeId === KnownToolsTypes.selection,
    isWorkspaceSizeLocked: () => isTrueOfEither((tool) => tool.isWorkspaceSizeLockedWhenToolActive()),
    isViewportAmountLocked: () => isTrueOfEither((tool) => tool.isViewportAmountLockedWhenToolActive()),
    isRenderingModeChangeBlocked: () =>
      askActiveTool('isRenderingModeChangeBlocked', (tool) => tool.isRenderingModeChangeBlocked()),
    isSelectionChangesBlocked: () =>
      askActiveTool('isSelectionChangesBlocked', (tool) => tool.isSelectionChangesBlocked()),
    isVisibilityChangesBlocked: () =>
      askActiveTool('isVisibilityChangesBlocked', (tool) => tool.isVisibilityModeChangeBlocked()),
    canUseActiveToolForRenderMode: (mode) =>
      askActiveTool('canUseActiveToolForRenderMode', (tool) => tool.canUseForRenderMode(mode)),
    isGlobalEscapeAllowed: () =>
      askActiveTool(
        'isGlobalEscapeAllowed',
        ({ typeId, id }) =>
          !!framework.explicitSaveTool && typeId !== KnownToolsTypes.basicDrawing && id !== 'addDetails',
      ),
    isAnimationRecordingInProgress: () => framework.isAnimationRecordingInProgress,
    isOperandInversionEnabled: () => !!framework.activeTool?.canInvertOperand(),
    tryInvertOperand: () => framework.activeTool?.invertOperand(),
    isDNDBlockedNow: () => isTrueOfEither((tool) => tool._blockDND),
    testForToolUsabilityByFutureSelection(count) {
      const tool = toolInUse();
      if (!tool || tool.canUseWithSelection(count)) return true;
      // With nothing left to save, the tool just waits for the next selection.
      return !framework.explicitSaveTool && tool._keepsSelectionOnUse;
    },
    notifyActiveToolOnRightClickSelectionIfNeed() {
      const tool = framework.activeTool;
      if (tool) tool.getToolService().selectedByRightClick?.(tool);
    },
    generateBlockedByComplexTransformWithSelectionCleanupTooltip: () =>
      localization.tryResolveTemplateString('messages/tools/blockedByPendingTool', { toolName: nameInUse() }),
    getToolNameForCancellationConfirmation: nameInUse,
  };
}

/** Which commands the tool in use holds back or takes over. */
export function createBlockedCommands(framework: ToolFramework): BlockedCommands {
  const toolInUse = () => framework.explicitSaveTool ?? framework.activeTool;
  const isAllBlocked = () => framework.transformationsBlockMode === TransformationsBlockModes.All;
  const deletionMode = () => toolInUse()?._deletionMode ?? DeletionModes.Default;
  const changeSize = (step: number) => {
    const tool = framework.activeTool;
    if (tool) tool.getToolService().performIncreaseOrDecreaseCommand?.(tool, step);
  };
  return {
    isAdvancedTransformationsBlocked: isAllBlocked,
    isBasicTransformationsBlocked: isAllBlocked,
    isAllTransformationsBlocked: isAllBlocked,
    isAllTransformationsAllowed: () => !isAllBlocked(),
    getApplyBasedToolsBlockingState: () =>
      toolInUse()?._blockApplyBased ? ApplyBasedToolsRelations.BlockApplyBasedTools : ApplyBasedToolsRelations.None,
    getCurrentDeletionFlowMode: deletionMode,
    getDeletionFlowMode: deletionMode,
    canCaptureDeleteCommand: () => !!framework.activeTool?.canHandleDeleteCommand(),
    canCaptureDeleteAllCommand: () => !!framework.activeTool?.canHandleDeleteAllCommand(),
    tryHandleDeleteCommandIfActiveToolSupportsIt: (argument) =>
      !!framework.activeTool?.tryHandleDeleteCommand(argument),
    tryHandleDeleteAllCommandIfActiveToolSupportsIt: (argument) =>
      !!framework.activeTool?.tryHandleDeleteAllCommand(argument),
    tryHandleIncreaseCommand: () => changeSize(1),
    tryHandleDecreaseCommand: () => changeSize(-1),
  };
}
