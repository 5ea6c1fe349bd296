import type { DrawingModeId, DrawingParameters } from '../../../kernel/drawing/contracts';
import type { DrawingSnapshot } from '../../../kernel/drawing/freehand/snapshot';
import { Services } from '../../core/services';
import { text, warn } from '../../core/texts';
import type { UndoRedoToolStroke } from '../../history/toolStroke';
import { longWork } from '../../tools/longWork';
import type { Parameter } from '../../tools/parameters/parameter';
import type { Tool } from '../../tools/tool';
import { skipNotification, TransformationsBlockModes } from '../../tools/toolEnumerations';
import type { SaveCallback, ToolImplementation } from '../../tools/toolImplementation';
import type { FinishedDrawing } from '../engine/freehandEngine';
import { ToolSurroundings } from '../toolSurroundings';
import { FreehandPanel } from './freehandPanel';
import { HeldFreehandSettings } from './freehandSettings';

declare module '../../core/services' {
  interface ServiceMap {
    basicDrawingToolsService: FreehandTool;
  }
}

export type FreehandMode = 'Draw' | 'Erase' | 'Move Points';

const SUBSCRIBER = 'services/basicDrawingToolsService';
const MOVE_POINTS = 'updateDrawing';

function tellResult(result: FinishedDrawing): void {
  if (result === 'allShapesCreated')
    Services.notificationsManager.success(text('messages/basicDrawing/completedAndFinalized'));
  else if (result === 'notClosedShapes') warn('messages/basicDrawing/completedWithNonClosedShapes');
  else warn('messages/basicDrawing/noShapesWillBeCreated');
}

/** The freehand drawing: its first tool opens it, the others go on in it, until it is applied or dropped. */
export class FreehandTool implements ToolImplementation {
  readonly activeTransformationsBlockMode = TransformationsBlockModes.All;
  readonly settings = new HeldFreehandSettings();
  readonly surroundings = new ToolSurroundings(true, () => null);
  lastActivatedTool = 'brushDrawing';
  lastActivatedMode: FreehandMode = 'Draw';
  panel: FreehandPanel | undefined;
  #isDrawingOpen = false;
  /** What the next tool begins with. */
  #eraseRequested = false;

  constructor() {
    this.settings.onChange = () => this.settingsChanged();
  }

  isActive = (): boolean => Services.toolsAPI.BasicDrawing.isActive();
  setPlaneFromPoints = (): void => this.panel?.planes.setPlaneFromPoints();

  setEraseMode(isOn: boolean): void {
    this.#eraseRequested = isOn;
  }

  /** The Freehand button. */
  toggleLastUsedMode(source?: string): Promise<unknown> {
    return Services.toolsAPI.BasicDrawing.toggle(this.lastActivatedTool, source);
  }

  async activate(tool: Tool): Promise<Tool> {
    const { freehandEngine, patternStore, eventManagerService: events } = Services;
    await patternStore.init();
    if (!this.#isDrawingOpen) this.#open(tool);
    if (tool.id === MOVE_POINTS) this.lastActivatedMode = 'Move Points';
    else {
      this.lastActivatedTool = tool.id;
      this.lastActivatedMode = this.#eraseRequested ? 'Erase' : 'Draw';
      tool.setParameter('erase', this.#eraseRequested, skipNotification);
    }
    this.#eraseRequested = false;
    freehandEngine.setParameters(this.#parametersOf(tool));
    freehandEngine.activateMode(tool.id as DrawingModeId);
    events.setCameraButtonsVisibility(false);
    return tool;
  }

  createUIModel(tool: Tool): FreehandPanel {
    this.panel?.close();
    this.panel = new FreehandPanel(this, tool);
    const follow = (changed: Tool, parameter: Parameter, name: string) =>
      this.parametersUpdated(changed, parameter, name);
    Services.toolsAPI.prepareToolParametersForUI(tool, this.panel, follow, follow);
    this.panel.completeFields();
    return this.panel;
  }

  parametersUpdated(tool: Tool, _parameter?: Parameter, _name?: string): void {
    if (tool.isActive()) Services.freehandEngine.setParameters(this.#parametersOf(tool));
  }

  settingsChanged(): void {
    Services.freehandEngine.applySettings(this.settings.collect());
    this.panel?.refresh();
  }

  /** Draw and Erase are ways of the same tool; points have a tool of their own. */
  async setMode(mode: FreehandMode): Promise<void> {
    const { toolsAPI, freehandEngine } = Services;
    if (mode === this.lastActivatedMode) return;
    if (mode === 'Move Points' && !freehandEngine.drawing?.isAnythingDrawn) {
      warn('tools/drawing/movePoints/noDrawingAlert');
      return;
    }
    const wasMoving = this.lastActivatedMode === 'Move Points';
    if (mode === 'Move Points' || wasMoving) {
      this.#eraseRequested = mode === 'Erase';
      const tool = toolsAPI.BasicDrawing.resolveTool(wasMoving ? this.lastActivatedTool : MOVE_POINTS);
      await toolsAPI.BasicDrawing.activate(tool, true, null, false, 'toolUI');
      return;
    }
    const tool = toolsAPI.BasicDrawing.resolveTool(this.lastActivatedTool);
    this.lastActivatedMode = mode;
    tool.setParameter('erase', mode === 'Erase', skipNotification);
    freehandEngine.setParameters(this.#parametersOf(tool));
    this.panel?.refresh();
  }

  /** Keeps the way of drawing. */
  switchTool(tool: Tool): void {
    this.#eraseRequested = this.lastActivatedMode === 'Erase';
    // A switch that fails tells the user itself.
    Services.toolsAPI.BasicDrawing.activate(tool, true, null, false, 'toolUI').catch(() => {});
  }

  async saveChanges(tool: Tool, callback: SaveCallback): Promise<void> {
    const result = await longWork({
      text: 'messages/basicDrawing/finalizing',
      failureText: 'messages/basicDrawing/finalizeFailed',
      cancellable: false,
      run: () => Services.freehandEngine.finalize(),
    }).catch(() => Promise.reject(false));
    this.#close();
    tellResult(result);
    tool.invokeCallback(callback);
  }

  cancelChanges(tool: Tool): Promise<unknown> {
    this.#close();
    return Services.toolsAPI.saveToolParameters(tool);
  }

  makeUndoForStroke = (_tool: Tool, _stroke: UndoRedoToolStroke, data: unknown) => this.#replay(data);
  makeRedoForStroke = (_tool: Tool, _stroke: UndoRedoToolStroke, data: unknown) => this.#replay(data);

  performIncreaseOrDecreaseCommand(tool: Tool, step: number): void {
    const { enableThickness, width } = this.panel?.parameters ?? {};
    if (step !== 0 && tool.id === 'brushDrawing' && enableThickness?.value) width.applyDelta(step);
  }

  #replay(data: unknown): void {
    Services.freehandEngine.applySnapshot(data as DrawingSnapshot);
  }

  #parametersOf = (tool: Tool): DrawingParameters => tool.getAllParameters() ?? {};

  #open(tool: Tool): void {
    this.surroundings.enter();
    this.settings.refreshUnits();
    Services.freehandEngine.start(Services.undoRedoLogService.beginToolStrokes(tool), this.settings.collect());
    Services.drawingService.setFont(true, Services.drawingService.getLastUsedFont(true));
    this.#subscribe();
    this.#isDrawingOpen = true;
  }

  #close(): void {
    const { freehandEngine, undoRedoLogService, eventManagerService: events, objectTransformationsService } = Services;
    freehandEngine.stop();
    this.#unsubscribe();
    this.surroundings.leave();
    objectTransformationsService.setMode('transformation');
    this.panel?.close();
    this.panel = undefined;
    events.changeDrawingMode(false);
    events.setCameraButtonsVisibility(true);
    undoRedoLogService.discardToolStrokes();
    this.#isDrawingOpen = this.#eraseRequested = false;
    this.settings.resetDrawing();
  }

  #subscribe(): void {
    const { freehandEngine, eventManagerService: events } = Services;
    const followWorkspace = () => {
      freehandEngine.updateSettings();
      this.settings.refreshUnits();
      this.panel?.planes.refresh();
    };
    events.Preferences.GridDimensionChanged.subscribe(SUBSCRIBER, followWorkspace);
    events.Preferences.UnitsChanged.subscribe(SUBSCRIBER, followWorkspace);
    events.Transformation.CameraTransformed.subscribe(SUBSCRIBER, () => freehandEngine.drawing?.update.updateCamera());
    events.Central.CancelToolStroke.subscribe(SUBSCRIBER, () => freehandEngine.drawing?.pressEscape());
    events.Drawing.DrawingPlanesChanged.subscribe(SUBSCRIBER, () => this.panel?.planes.refresh());
  }

  #unsubscribe(): void {
    const { Preferences, Transformation, Central, Drawing } = Services.eventManagerService;
    const signals = [
      Preferences.GridDimensionChanged,
      Preferences.UnitsChanged,
      Transformation.CameraTransformed,
      Central.CancelToolStroke,
      Drawing.DrawingPlanesChanged,
    ];
    for (const signal of signals) signal.unsubscribe(SUBSCRIBER);
  }
}

Services.addFactory('basicDrawingToolsService', () => new FreehandTool());
