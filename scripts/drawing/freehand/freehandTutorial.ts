import { Services } from '../../core/services';
import type { Tool } from '../../tools/tool';
import { skipNotification } from '../../tools/toolEnumerations';
import { followTutorial, type TutorialFollower } from '../../tools/tutorialSettings';
import type { ExpectedParameters, ParameterValues } from '../../tutorials/tutorialModeService';
import { arePlanesAwaited } from '../planeSection';
import type { FreehandMode, FreehandTool } from './basicDrawingToolsService';
import type { FreehandPanel } from './freehandPanel';

const CATEGORY = 'objectCreate';
const LABELS = {
  width: 'Size',
  cornerStyle: 'Line Edge Style',
  edges: 'Number of Edges',
  points: 'Number of Points',
  svgScale: 'Scale',
  snapToActiveProfile: 'Snap To Shapes',
  autoPrecision: 'Minimum Step Size',
  decimalPrecision: 'Minimum Step Size',
  autoAnglePrecision: 'Minimum Angle Step',
  anglePrecision: 'Minimum Angle Step',
};
const FOLLOWED = ['width', 'cornerStyle', 'edges', 'points', 'smoothness', 'text', 'textAlign', 'measurements'];
/** The places where a recording says that settings are found. */
const SECTIONS = {
  fill: { place: 'Fill Settings', names: ['top', 'bottom', 'polygons', 'holes'] },
  height: { place: 'Height Settings', names: ['height'] },
  precision: {
    place: 'Precision Settings',
    names: [
      'autoPrecision',
      'decimalPrecision',
      'autoAnglePrecision',
      'anglePrecision',
      'overrideStepSize',
      'snapToActiveProfile',
      'snapToGridVertices',
    ],
  },
} as const;

/** Tells a recording of the tools that open a drawing and go on in it. */
export function recordActivation(tool: Tool, isFirst: boolean): void {
  const { tutorialRecordService: recorder, toolsAPI } = Services;
  if (!recorder.getTutorialRecordingStatus()) return;
  const tell = ({ id, typeId, tryGetHotKeyName }: Tool, name: string, place: string) =>
    recorder.recordToolActivation(id, typeId, name, place, tryGetHotKeyName(), CATEGORY, true);
  const brush = toolsAPI.BasicDrawing.resolveTool('brushDrawing');
  if (isFirst) tell(brush, 'Freehand', '');
  if (!isFirst || tool !== brush) tell(tool, tool.getName(), 'toolPanel');
}

/** While a tutorial plays, only what it awaits can be changed in the panel; while one is recorded, each change is told. */
export class FreehandTutorial {
  readonly #follower: TutorialFollower;
  #recorded: ParameterValues;

  constructor(
    private readonly freehand: FreehandTool,
    private readonly panel: FreehandPanel,
    private readonly tool: Tool,
  ) {
    this.#recorded = this.#read();
    this.#follower = followTutorial({
      model: panel,
      read: () => this.#read(),
      write: (values) => this.#write(values),
      mark: (expected) => this.#mark(expected),
    });
  }

  changed(): void {
    if (!this.#follower.check()) return;
    const values = this.#read();
    const { tutorialRecordService: recorder } = Services;
    if (recorder.getTutorialRecordingStatus()) {
      const listed = Object.values(SECTIONS).flatMap(({ names }): string[] => [...names]);
      const record = (isMeant: (name: string) => boolean, place?: string) => {
        const pick = (all: ParameterValues) =>
          Object.fromEntries(Object.entries(all).filter(([name]) => isMeant(name)));
        const change = [pick(values), pick(this.#recorded), LABELS, false, place] as const;
        recorder.recordToolParameterChange(this.tool.id, this.tool.getName(), CATEGORY, ...change);
      };
      record((name) => !listed.includes(name));
      for (const { place, names } of Object.values(SECTIONS))
        record((name) => names.some((own) => own === name), place);
    }
    this.#recorded = values;
  }

  /** What has changed by now has been told already. */
  accept(): void {
    this.#follower.accept();
    this.#recorded = this.#read();
  }

  stop(): void {
    this.#follower.stop();
  }

  #read(): ParameterValues {
    const parameters = FOLLOWED.filter((name) => this.tool.hasParameter(name));
    return {
      ...Object.fromEntries(parameters.map((name) => [name, this.tool.getParameter(name)])),
      ...this.freehand.settings.read(),
      mode: this.freehand.lastActivatedMode,
      font: Services.drawingService.getLastUsedFont(true),
    };
  }

  #write(values: ParameterValues): void {
    const { freehand, panel, tool } = this;
    for (const [name, value] of Object.entries(values)) {
      if (name === 'mode') void freehand.setMode(value as FreehandMode);
      else if (name === 'font') panel.fonts?.use(String(value));
      else if (tool.hasParameter(name)) {
        tool.setParameter(name, value, skipNotification);
        const field = panel.parameters[name];
        if (field) Object.assign(field, { value, unitsValue: value });
      } else freehand.settings.write({ [name]: value });
    }
    freehand.applyParameters(tool);
    freehand.applySettings();
  }

  /** Opens the section that holds what is awaited. */
  #mark(expected: ExpectedParameters): void {
    const { panel } = this;
    if (panel.isTutorialPlaying) Services.drawingService.openAwaitedLabels(true);
    const awaits = (name: string) => expected[name]?.validated === false;
    const flags = panel.blockedByTutorialsFeatures;
    for (const [name, field] of Object.entries({ ...panel.parameters, ...panel.settings })) {
      // Rows of other tools leave empty places behind.
      if (field) Object.assign(field, { disabledByTutorial: flags[name] ?? false });
    }
    panel.refresh();
    const section = (['precision', 'fill', 'height'] as const).find((name) => SECTIONS[name].names.some(awaits));
    if (section) panel.open(section);
    else if (panel.isTutorialPlaying && arePlanesAwaited(expected)) panel.open('planes');
    const asked = panel.isTutorialPlaying && Services.tutorialModeService.getActiveStepData('updateDrawingSelect');
    Services.freehandEngine.drawing?.update.tutorialHighlightPoints(asked ? asked.vertices : []);
  }
}
