import { inTurn, isAnythingWaiting } from '../../core/turns';
import type { ToolIdentity, UndoRedoToolStroke } from '../../history/toolStroke';
import { addParametersTo, type PanelSurroundings, type ParameterChange } from '../parameters/panelModel';
import { Tool } from '../tool';
import type { ToolPanels, ToolSwitching } from '../toolsAPI';
import type { ToolSlots } from './toolSlots';
import type { SwitchingParts } from './toolSwitching';
import type { SwitchRequest } from './toolTypeRegistry';
import type { ToolTypeTable } from './toolTypes';

/** The members of the tools service that find tools and change between them. */
export function createToolSwitching(
  types: ToolTypeTable,
  parts: SwitchingParts,
  slots: ToolSlots,
  switchTo: (tool: Tool, request: SwitchRequest) => Promise<unknown>,
): Omit<ToolSwitching, 'getRunningSwitch'> {
  const { framework } = parts;
  const resolveTool = (toolOrTypeId: Tool | string, toolId = ''): Tool =>
    toolOrTypeId instanceof Tool ? toolOrTypeId : types.resolve(toolOrTypeId).resolveTool(toolId);
  const activateObjectsSelection = () => framework.surroundings.returnToObjectSelection();

  const changeToolInTurn: ToolSwitching['changeToolInTurn'] = (change) => {
    const isOnlyTrying = slots.complexTransform.chosen() && !slots.complexTransform.isSaving() && !isAnythingWaiting();
    return isOnlyTrying ? change() : inTurn(change);
  };

  const toolOf = ({ toolTypeId, toolId }: UndoRedoToolStroke | ToolIdentity) =>
    resolveTool(toolTypeId ?? '', toolId ?? '');
  const replaySwitch = (data: unknown) => switchTo(toolOf(data as ToolIdentity), { strokeReplay: true });

  return {
    ...slots,
    resolveTool,
    resolveToolsType: (typeId) => types.resolve(typeId),
    isKnownToolTypeId: types.isKnown,
    isKnownToolId: (typeId, toolId) => types.isKnown(typeId) && types.resolve(typeId).isKnownToolId(toolId),
    canActivateTool(toolOrTypeId, toolId) {
      const tool = resolveTool(toolOrTypeId, toolId);
      return tool.isToolForceHighlightedByTutorial() || tool.canUseNow();
    },
    activateTool: (toolOrTypeId, toolId, byUser, strokeReplay) =>
      switchTo(resolveTool(toolOrTypeId, toolId), { byUser, strokeReplay }),
    toggleTool(typeId, toolId) {
      const tool = resolveTool(typeId, toolId);
      const isInUse = tool === framework.activeTool || tool === framework.explicitSaveTool;
      return switchTo(isInUse ? resolveTool('selection', 'objects') : tool, { byUser: true });
    },
    activateObjectsSelection,
    changeToolInTurn,
    activateLastTool: async (byUser) =>
      changeToolInTurn(() => framework.lastUsedTool && switchTo(framework.lastUsedTool, { byUser: byUser !== false })),
    applyToolInstantly: (toolOrTypeId, toolId, args) => resolveTool(toolOrTypeId, toolId).applyInstantly(args),
    tryUndoToolStroke: (stroke, data) =>
      stroke.isToolSwitch() ? replaySwitch(data) : toolOf(stroke).tryUndoStroke(stroke, data),
    tryRedoToolStroke: (stroke, data) =>
      stroke.isToolSwitch() ? replaySwitch(data) : toolOf(stroke).tryRedoStroke(stroke, data),
    ensureLeftSidebarAvailableForNonToolUsage: (componentName) => freeSidebar(componentName, parts),
  };
}

async function freeSidebar(componentName: string, parts: SwitchingParts): Promise<unknown> {
  const { framework, panels, dialogs, localization, slots } = parts;
  if (!panels.isSidebarInUse()) return undefined;
  const { explicitSaveTool, activeTool } = framework;
  if (!explicitSaveTool?.showUIAtSidebar()) {
    return activeTool?.showUIAtSidebar() ? framework.surroundings.returnToObjectSelection() : undefined;
  }
  const toolName = explicitSaveTool.getNameForCancellation();
  const answer = await dialogs.makeChoice<'save' | 'discard'>({
    message: localization.tryResolveTemplateString('messages/confirmSidebarComponentActivationWhenSidebarBusyByTool', {
      componentName,
      toolName,
    }),
    choices: [
      { value: 'save', text: localization.tryResolveString('buttons/saveChanges'), isDefault: true },
      { value: 'discard', text: localization.tryResolveString('buttons/discardChanges') },
    ],
    showDefaultCancel: true,
  });
  if (!answer) throw false;
  return answer === 'save' ? slots.complexTransform.trySaveChanges() : slots.complexTransform.tryCancelChanges();
}

/** The members of the tools service around settings and panels. */
export function createToolPanels(
  { settings, panels }: SwitchingParts,
  units: Omit<PanelSurroundings, 'saveSettings'>,
): Omit<ToolPanels, 'generateToolsButtonsData' | 'regionPickingModes'> {
  const surroundings: PanelSurroundings = { ...units, saveSettings: (tool) => settings.save(tool) };
  return {
    isToolSidebarInUse: panels.isSidebarInUse,
    hideSidebarTab: () => panels.hideSidebarTab(),
    getSidebarClient: panels.sidebarTab,
    getDynamicSidebarClient: panels.dynamicSidebarTab,
    rebindSidebarUiModel: (model) => panels.rebind(model),
    prepareToolParametersForUI: <Model extends object = object>(
      tool: Tool,
      model = {} as Model,
      onChange?: ParameterChange,
      onFinalChange?: ParameterChange,
    ) => addParametersTo(model, tool, surroundings, onChange, onFinalChange),
    loadToolParameters: (tool) => settings.load(tool),
    saveToolParameters: (tool) => settings.save(tool),
    resetToolParameters: (tool, _flag, skip) => settings.reset(tool, skip),
    restoreToolParametersFromDefaults: (tool) => settings.restore(tool),
    getToolStorageKey: settings.keyOf,
  };
}
