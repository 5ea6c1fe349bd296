import type { ArcType } from '../../../kernel/drawing/contracts';
import { Services } from '../../core/services';
import { skipNotification } from '../../tools/toolEnumerations';
import type { StoredPlane } from '../planeRegistry';
import type { DrawingSurfaceMode, SketchTool } from './drawingToolsService';
import type { SketchValues } from './sketchSettings';

/** The 3D sketch as a recorded tutorial finds it again after an undo. */
export interface SketchState {
  lastActivatedTool: string;
  isActive: boolean;
  isPaused: boolean;
  activeArc: ArcType;
  surface: DrawingSurfaceMode;
  /** By tool. */
  parameters: Record<string, Record<string, unknown>>;
  settings: SketchValues;
  planeData: StoredPlane[];
  font: string;
}

export function readSketchState(sketch: SketchTool): SketchState {
  const { toolsAPI, drawingService } = Services;
  const { Drawing, dynamicTransform } = toolsAPI;
  const tool = Drawing.getLastUsedTool() ?? Drawing.resolveTool('lineDrawing');
  return {
    lastActivatedTool: tool.id,
    isActive: tool.isActive(),
    isPaused: dynamicTransform.is('drawing') && dynamicTransform.isPaused(),
    activeArc: sketch.activeArc,
    surface: sketch.surface,
    parameters: Object.fromEntries(Drawing.getTools().map((each) => [each.id, each.getAllParameters() ?? {}])),
    settings: sketch.settings.read(),
    planeData: drawingService.getPlaneRegistry(false).store(),
    font: drawingService.getLastUsedFont(false),
  };
}

/** Nothing of this is recorded: the recorder rests meanwhile. */
export async function restoreSketchState(sketch: SketchTool, state: SketchState): Promise<void> {
  const { toolsAPI, drawingService } = Services;
  const { Drawing, dynamicTransform } = toolsAPI;
  drawingService.getPlaneRegistry(false).restore(state.planeData);
  for (const tool of Drawing.getTools()) {
    for (const [name, value] of Object.entries(state.parameters[tool.id] ?? {})) {
      if (tool.hasParameter(name)) tool.setParameter(name, value, skipNotification);
    }
  }
  sketch.settings.write(state.settings);
  const isOtherSurface = sketch.surface !== state.surface;
  sketch.surface = state.surface;
  drawingService.setFont(false, state.font);

  const isOpen = dynamicTransform.is('drawing');
  if (state.isActive || state.isPaused) {
    const tool = Drawing.resolveTool(state.lastActivatedTool);
    if (!tool.isActive() && !tool.isPaused()) {
      // A start from elsewhere makes a step of the history, and nothing could be redone.
      sketch.isFromPanel = true;
      await Drawing.activate(tool);
    }
    if (state.isPaused) await dynamicTransform.tryPause();
    else if (tool.isPaused()) await dynamicTransform.tryResume();
  } else if (isOpen) await dynamicTransform.cancelIfChosen();
  if (isOtherSurface) drawingService.setDrawOnObjectMode(sketch.isDrawOnObjectAtive);
  sketch.panel?.readParameters();
  sketch.panel?.refresh();
  sketch.applySettings();
  drawingService.updateDrawingPlanes(false);
  const active = Drawing.getLastUsedTool();
  if (active) sketch.parametersUpdated(active);
  // A stroke goes on only with the symmetry that it was drawn with, which is back by now.
  drawingService.undoRedoUsed();
}
