import { Services } from '../../core/services';
import { skipNotification } from '../../tools/toolEnumerations';
import type { StoredPlane } from '../planeRegistry';
import type { FreehandMode, FreehandTool } from './basicDrawingToolsService';
import type { FreehandValues } from './freehandSettings';

/** The freehand panel as a recorded tutorial finds it again after an undo. */
export interface FreehandState {
  lastActivatedTool: string;
  lastActivatedMode: FreehandMode;
  /** By tool. */
  parameters: Record<string, Record<string, unknown>>;
  settings: FreehandValues;
  planeData: StoredPlane[];
  font: string;
}

export function readFreehandState(freehand: FreehandTool): FreehandState {
  const { toolsAPI, drawingService } = Services;
  const tools = toolsAPI.BasicDrawing.getTools();
  return {
    lastActivatedTool: freehand.lastActivatedTool,
    lastActivatedMode: freehand.lastActivatedMode,
    parameters: Object.fromEntries(tools.map((tool) => [tool.id, tool.getAllParameters() ?? {}])),
    settings: freehand.settings.read(),
    planeData: drawingService.getPlaneRegistry(true).store(),
    font: drawingService.getLastUsedFont(true),
  };
}

/** Nothing of this is recorded: the recorder rests meanwhile. */
export async function restoreFreehandState(freehand: FreehandTool, state: FreehandState): Promise<void> {
  const { toolsAPI, drawingService } = Services;
  drawingService.getPlaneRegistry(true).restore(state.planeData);
  drawingService.updateDrawingPlanes(true);
  for (const tool of toolsAPI.BasicDrawing.getTools()) {
    for (const [name, value] of Object.entries(state.parameters[tool.id] ?? {}))
      if (tool.hasParameter(name)) tool.setParameter(name, value, skipNotification);
  }
  freehand.settings.write(state.settings);
  drawingService.setFont(true, state.font);
  await freehand.goTo(state.lastActivatedTool, state.lastActivatedMode);
  const tool = toolsAPI.activeTool();
  if (tool) {
    // Rows of other tools leave empty places behind.
    for (const [name, field] of Object.entries(freehand.panel?.parameters ?? {}))
      if (field) field.showValue(tool.getParameter(name));
    freehand.applyParameters(tool);
  }
  freehand.applySettings();
  freehand.acceptChanges();
}
