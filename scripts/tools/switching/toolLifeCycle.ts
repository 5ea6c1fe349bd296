import type { Tool } from '../tool';
import {
  ToolActivationDeclineToken,
  ToolStates,
  type TransformationsBlockMode,
  TransformationsBlockModes,
} from '../toolEnumerations';
import type { ToolFramework } from './toolFramework';
import { isUsableNow } from './toolUsability';

let hooksBeingCalled = 0;

/** What a hook starts belongs to the operation that called it. */
export const isInsideHook = (): boolean => hooksBeingCalled > 0;

/** Calls a hook and waits for it; an error that it throws, rejects with or returns becomes the rejection. */
async function runHook(hook: () => unknown): Promise<unknown> {
  let started: unknown;
  hooksBeingCalled++;
  try {
    started = hook();
  } catch (error) {
    globalThis.reportAppError(error);
    throw error;
  } finally {
    hooksBeingCalled--;
  }
  const result = await started;
  if (result instanceof Error) throw result;
  return result;
}

function refusal(tool: Tool, ending: string): Error {
  const error = new Error(`The ${tool.typeId} tool ${tool.id}${ending}`);
  globalThis.reportAppError(error.message);
  return error;
}

function blockModeWhileActive(tool: Tool): TransformationsBlockMode {
  const wanted = tool.getToolService().activeTransformationsBlockMode;
  return wanted ?? (tool.needExplicitSave() ? TransformationsBlockModes.All : TransformationsBlockModes.None);
}

function leave(tool: Tool, framework: ToolFramework): void {
  framework.transformationsBlockMode = TransformationsBlockModes.None;
  if (framework.activeTool === tool) framework.activeTool = undefined;
  tool.state = ToolStates.Inactive;
}

export async function activate(tool: Tool, framework: ToolFramework): Promise<Tool | ToolActivationDeclineToken> {
  if (tool.isActive()) return tool;
  if (!isUsableNow(tool, framework)) throw refusal(tool, ' can not be used right now');
  const service = tool.getToolService();
  const wasPaused = tool.isPaused();
  if (wasPaused) await runHook(() => service.resume?.(tool));
  const answer = await runHook(() => service.activate?.(tool, wasPaused));
  if (answer instanceof ToolActivationDeclineToken) {
    await framework.surroundings.returnToObjectSelection();
    return answer;
  }
  framework.transformationsBlockMode = blockModeWhileActive(tool);
  if (tool._usageModel.quick) {
    framework.activeTool = framework.surroundings.objectSelectionTool();
  } else {
    tool.state = ToolStates.Active;
    framework.activeTool = tool;
    if (tool._usageModel.dynamic) framework.dynamicTool = tool;
    if (tool.needExplicitSave()) framework.explicitSaveTool = tool;
  }
  if (tool._hideDimensions) {
    for (const object of framework.surroundings.selectedObjects()) object.temporarilyHideDimensions();
  }
  framework.surroundings.rememberAsLastOfItsType(tool);
  return tool;
}

export async function deactivate(tool: Tool, framework: ToolFramework, easy: boolean): Promise<Tool> {
  if (tool.isInactive()) return tool;
  if (!easy) {
    const service = tool.getToolService();
    await runHook(() => service.cancelChanges?.(tool));
    await runHook(() => service.deactivate?.(tool));
  }
  leave(tool, framework);
  framework.activeTool = undefined;
  if (framework.explicitSaveTool === tool) framework.explicitSaveTool = undefined;
  showDimensionsAgain(tool, framework.surroundings.sceneObjects());
  return tool;
}

export async function pause(tool: Tool, framework: ToolFramework): Promise<Tool | undefined> {
  if (!tool.canPause()) throw refusal(tool, ' does not support pause');
  if (tool.isPaused()) return undefined;
  if (tool.isInactive()) throw refusal(tool, ' is not active!');
  const service = tool.getToolService();
  await runHook(() => service.pause?.(tool));
  framework.transformationsBlockMode = service.pausedTransformationsBlockMode ?? TransformationsBlockModes.None;
  tool.state = ToolStates.Paused;
  return tool;
}

export async function resume(tool: Tool, framework: ToolFramework): Promise<Tool | undefined> {
  if (!tool.canPause()) throw refusal(tool, ' does not support pause');
  if (tool.isActive()) return undefined;
  if (tool.isInactive()) throw refusal(tool, ' is not paused!');
  if (!isUsableNow(tool, framework)) throw refusal(tool, ' can not be used right now');
  await runHook(() => tool.getToolService().resume?.(tool));
  framework.transformationsBlockMode = blockModeWhileActive(tool);
  framework.activeTool = tool;
  tool.state = ToolStates.Active;
  return tool;
}

export async function makeInactive(tool: Tool, framework: ToolFramework): Promise<Tool> {
  if (!tool.ensureImplementationReady()._usageModel.dynamic) throw refusal(tool, ' does not support cancel changes!');
  if (tool.isInactive()) throw refusal(tool, ' is inactive!');
  await runHook(() => tool.getToolService().makeInactive?.(tool));
  leave(tool, framework);
  framework.dynamicTool = undefined;
  framework.surroundings.hideDynamicSidebarTab();
  return tool;
}

function showDimensionsAgain(tool: Tool, objects: readonly { restoreTemporarilyHidenDimensions(): void }[]): void {
  if (!tool._hideDimensions) return;
  for (const object of objects) object.restoreTemporarilyHidenDimensions();
}

/** The tool has ended before this switch begins, so the switch could not tell that it was the last one used. */
function returnFrom(tool: Tool, framework: ToolFramework): Promise<unknown> {
  framework.lastUsedTool = tool;
  framework.surroundings.hideSidebarTab();
  return framework.surroundings.returnToObjectSelection();
}

export async function cancelChanges(tool: Tool, framework: ToolFramework): Promise<unknown> {
  if (!tool.needExplicitSave()) throw refusal(tool, ' does not support cancel changes!');
  if (tool.isInactive()) throw refusal(tool, ' is inactive!');
  await runHook(() => tool.getToolService().cancelChanges?.(tool));
  leave(tool, framework);
  framework.explicitSaveTool = undefined;
  showDimensionsAgain(tool, framework.surroundings.selectedObjects());
  return returnFrom(tool, framework);
}

/** Ends a tool whose save has come back. Its step of the history has taken the dimensions that fit no more. */
function endSavedTool(tool: Tool, framework: ToolFramework): void {
  const { surroundings } = framework;
  leave(tool, framework);
  framework.explicitSaveTool = undefined;
  showDimensionsAgain(tool, surroundings.sceneObjects());
  surroundings.events.dimensionsAmountChanged();
  framework.refreshSelectionStatistics();
}

export async function saveChanges(tool: Tool, framework: ToolFramework): Promise<unknown> {
  if (!tool.needExplicitSave()) throw refusal(tool, ' does not support explicit save!');
  if (tool.isInactive()) throw refusal(tool, ' is inactive!');
  const service = tool.getToolService();
  await new Promise<void>((resolve, reject) => {
    let ended = false;
    const end = (_tool: Tool, error?: unknown) => {
      if (ended) return;
      ended = true;
      try {
        endSavedTool(tool, framework);
        if (error) reject(error);
        else resolve();
      } catch (failure) {
        reject(failure);
      }
    };
    if (service.saveChanges) runHook(() => service.saveChanges?.(tool, end)).catch(reject);
    else reject(refusalWith('Tool service does not have saveChanges method'));
  });
  return returnFrom(tool, framework);
}

function refusalWith(message: string): Error {
  globalThis.reportAppError(message);
  return new Error(message);
}

export async function applyInstantly(tool: Tool, args: readonly unknown[] = []): Promise<unknown> {
  const service = tool.getToolService();
  if (!service.performInstantApply) throw refusal(tool, ' does not support instant apply usage model');
  return runHook(() => Reflect.apply(service.performInstantApply as () => unknown, service, [tool, ...args]));
}

export function invertOperand(tool: Tool): void {
  const service = tool.getToolService();
  if (!service.invertOperand) refusal(tool, ' does not support operand inversion');
  else if (!tool.isActive()) refusal(tool, ' must be active to perform operand inversion');
  else service.invertOperand(tool);
}
