import { Services } from '../../core/services';
import type { Tool } from '../../tools/tool';
import { skipNotification } from '../../tools/toolEnumerations';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import { followTutorial, isAwaited, readExpected, type TutorialFollower } from '../../tools/tutorialSettings';
import type { ExpectedParameters, ParameterValues } from '../../tutorials/tutorialModeService';
import type { TutorialSnapshot } from '../../tutorials/tutorialRecordService';
import { arePlanesAwaited } from '../planeSection';
import type { DrawingSurfaceMode, SketchTool } from './drawingToolsService';
import type { SketchPanel } from './sketchPanel';
import type { SketchValues } from './sketchSettings';
import { readSketchState, type SketchState } from './sketchState';

const CATEGORY = 'objectCreate';
const LABELS = {
  edges: 'Number of Edges',
  points: 'Number of Points',
  autoPrecision: 'Minimum Step Size',
  decimalPrecision: 'Minimum Step Size',
  autoAnglePrecision: 'Minimum Angle Step',
  anglePrecision: 'Minimum Angle Step',
};
const FOLLOWED = ['edges', 'points', 'smoothness', 'text', 'textAlign', 'measurements'];
const PRECISION = [
  'autoPrecision',
  'decimalPrecision',
  'autoAnglePrecision',
  'anglePrecision',
  'overrideStepSize',
  'snapToActiveProfile',
  'snapToAllProfiles',
  'snapToObjects',
  'snapToGridVertices',
];
/** On objects these two settings are others, which steps call by the same names. */
const drawOnObjectsnapOptions: Readonly<Record<string, keyof SketchValues | undefined>> = {
  snapToActiveProfile: 'onObjectSnapToActiveProfile',
  snapToObjects: 'onObjectSnapToObjects',
};

const describeStart = (tool: Tool, name: string, place: string) =>
  [tool.id, tool.typeId, name, place, tool.tryGetHotKeyName(), CATEGORY, true] as const;

/** Tells a recording of tools that start, pause and go on. */
export function recordActivation(tool: Tool, isFromPanel: boolean, arcMode: string): void {
  const { tutorialRecordService: recorder, undoRedoLogService, toolsAPI } = Services;
  if (!recorder.getTutorialRecordingStatus()) return;
  const line = toolsAPI.Drawing.resolveTool('lineDrawing');
  if (!isFromPanel) {
    undoRedoLogService.beginActionForUndo('drawing').captureCurrentSelection().operationCompleted();
    recorder.recordToolActivation(...describeStart(line, '3D Sketch', ''));
  }
  if (isFromPanel || tool !== line) {
    recorder.recordToolActivation(...describeStart(tool, tool.getName(), 'toolPanel'), { arcMode });
  }
}

export function recordRest(tool: Tool, isPause: boolean): void {
  const { tutorialRecordService: recorder, tutorialModeService: player } = Services;
  if (player.isTutorialMode()) player[isPause ? 'validateToolPause' : 'validateToolResume'](tool.id);
  if (!recorder.getTutorialRecordingStatus()) return;
  const step = [tool.id, tool.getName(), 'toolPanel', tool.tryGetHotKeyName(), CATEGORY, true] as const;
  if (isPause) recorder.recordToolPause(...step);
  else recorder.recordToolResume(...step);
}

/** While a tutorial plays, only what it awaits can be changed in the panel; while one is recorded, each change is told. */
export class SketchTutorial {
  readonly #follower: TutorialFollower;
  #recorded: ParameterValues;
  #state: SketchState;

  constructor(
    private readonly sketch: SketchTool,
    private readonly panel: SketchPanel,
    private readonly tool: Tool,
  ) {
    this.#recorded = this.#read();
    this.#state = readSketchState(sketch);
    this.#follower = followTutorial({
      model: panel,
      read: () => this.#read(),
      write: (values) => this.#write(values),
      mark: (expected) => this.#mark(expected),
    });
  }

  changed(): void {
    // On the other surface, points snap to other things: that is no change of the user's.
    const isMoved = this.sketch.surface !== this.#recorded.drawingMode;
    if (isMoved && (!isTutorialPlaying() || isAwaited(readExpected(), 'drawingMode'))) this.#follower.accept();
    if (!this.#follower.check()) return;
    const { tutorialRecordService: recorder } = Services;
    const values = this.#read();
    if (recorder.getTutorialRecordingStatus()) {
      const snapshot = recorder.getUndoRedoData(true, true);
      const countSteps = () => recorder.getActiveTutorial()?.getStepAmount();
      const steps = countSteps();
      const before = isMoved ? { ...values, drawingMode: this.#recorded.drawingMode } : this.#recorded;
      const isPrecise = PRECISION.some((name) => values[name] !== before[name]);
      const change = [values, before, LABELS, false, isPrecise ? 'Precision Settings' : undefined] as const;
      recorder.recordToolParameterChange(this.tool.id, this.tool.getName(), CATEGORY, ...change);
      if (countSteps() !== steps) this.#makeUndoable(snapshot);
    }
    this.#recorded = values;
    this.#state = readSketchState(this.sketch);
  }

  /** Outside a recording the history knows no settings. Within one, an undo has to take back the step with its change. */
  #makeUndoable(snapshot: TutorialSnapshot): void {
    const { parameters, settings, surface, font } = this.#state;
    const before = { ...readSketchState(this.sketch), parameters, settings, surface, font };
    Services.undoRedoLogService
      .beginActionForUndo('drawing')
      .captureCurrentSelection()
      .operationCompleted(false, { ...snapshot, drawingParameters: JSON.stringify(before) });
  }

  stop(): void {
    this.#follower.stop();
  }

  #read(): ParameterValues {
    const { settings, surface, isDrawOnObjectAtive } = this.sketch;
    const parameters = FOLLOWED.filter((name) => this.tool.hasParameter(name));
    return {
      // What follows is given back on this surface.
      drawingMode: surface,
      ...Object.fromEntries(parameters.map((name) => [name, this.tool.getParameter(name)])),
      ...settings.collectSnapSettings(isDrawOnObjectAtive),
      ...settings.collectSymmetrySettings(),
      font: Services.drawingService.getLastUsedFont(false),
    };
  }

  #write(values: ParameterValues): void {
    const { sketch, panel, tool } = this;
    for (const [name, value] of Object.entries(values)) {
      if (name === 'drawingMode') sketch.setSurface(value as DrawingSurfaceMode);
      else if (name === 'font') panel.fonts?.use(String(value));
      else if (tool.hasParameter(name)) {
        tool.setParameter(name, value, skipNotification);
      } else sketch.settings.write({ [(sketch.isDrawOnObjectAtive && drawOnObjectsnapOptions[name]) || name]: value });
    }
    panel.readParameters();
    sketch.applySettings();
    panel.refresh();
  }

  /** Opens the section that holds what is awaited. */
  #mark(expected: ExpectedParameters): void {
    const { panel } = this;
    if (panel.isTutorialPlaying) Services.drawingService.openAwaitedLabels();
    const awaits = (name: string) => expected[name]?.validated === false;
    const flags = panel.blockedByTutorialsFeatures;
    for (const field of Object.values({ ...panel.parameters, ...panel.settings })) {
      if (field) Object.assign(field, { disabledByTutorial: flags[field.name] ?? false });
    }
    if (PRECISION.some(awaits)) panel.open('precision');
    else if (panel.isTutorialPlaying && arePlanesAwaited(expected)) panel.open('planes');
    else if (awaits('activeProfile') || Services.tutorialModeService.isButtonPressAvailable('createNewProfile'))
      panel.open('profile');
    panel.refresh();
    panel.refreshProfiles();
  }
}
