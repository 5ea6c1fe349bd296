import type { DimensionType } from '../../../kernel/dimension/contracts';
import type { MoveMode } from '../../../kernel/dimension/typedMoves';
import type { ParameterValues } from '../../../kernel/tutorial/steps';
import { Services } from '../../core/services';
import { text, warn } from '../../core/texts';
import { inTurn } from '../../core/turns';
import type { Tool } from '../../tools/tool';
import type { ToolImplementation } from '../../tools/toolImplementation';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import { describeStart, followTutorial, type TutorialFollower } from '../../tools/tutorialSettings';
import { MeasuringFront } from '../measuringFront';

/** What a recording keeps of the tool, to undo a step. */
interface MeasurementsParameters {
  isActive: boolean;
  isPaused: boolean;
  moveMode: MoveMode;
  activeMode: DimensionType;
  applyToEntireObject: boolean;
  showGuides: boolean;
}

/** Measures lengths and angles, and changes the model by typed ones. */
interface MeasurementsToolService extends ToolImplementation {
  resetParameters(): void;
  getStoredParameters(): MeasurementsParameters;
  setParametersFromTutorialUndoRedo(parameters: object): Promise<void>;
}

declare module '../../core/services' {
  interface ServiceMap {
    measurementsToolService: MeasurementsToolService;
  }
}

const CATEGORY = 'editObject';
const DEFAULTS = { moveOption: 'start' as MoveMode, applyToEntireObject: false, showGuides: true };
const MODES = ['length', 'angle'] as const;
const LIT_LABEL = 'asked-by-tutorial';

const player = () => Services.tutorialModeService;
const recorder = () => Services.tutorialRecordService;

const light = (at: number, isLit: boolean) =>
  document.getElementById(`measurementsLabel${at + 1}input`)?.classList.toggle(LIT_LABEL, isLit);

/** While a tutorial plays, only the field that its step wants filled can be typed into. */
function lockLabels(): void {
  const { measurementLabelsService: labels } = Services;
  for (const [at, label] of [labels.getLabel1Controls(), labels.getLabel2Controls()].entries()) {
    const isAsked = isTutorialPlaying() && !!label && player().canMeasureLabelBeUsed(label.getLabelId());
    if (isAsked && !label?.isEnabled()) label?.enable();
    if (isAsked) label?.focus();
    light(at, isAsked);
  }
}

Services.addFactory('measurementsToolService', (): MeasurementsToolService => {
  const settings = { ...DEFAULTS };
  let tutorial: TutorialFollower | undefined;

  function applySettings(): void {
    const { measurementsService: engine } = Services;
    engine.setMoveMode(settings.moveOption);
    engine.setApplyToEntireObject(settings.applyToEntireObject);
    engine.setShowGuides(settings.showGuides);
  }

  const readParameters = () => ({ ...settings, mode: front.mode });

  function record(values: ParameterValues, previous: ParameterValues): void {
    if (!recorder().getTutorialRecordingStatus()) return;
    const tool = Services.toolsAPI.Toolkit.resolveTool('measurements');
    recorder().recordToolParameterChange(tool.id, tool.getName(), CATEGORY, values, previous);
  }

  function createPanel(tool: Tool) {
    const moveOptions = [
      { value: 'start', label: text('tools/toolkit/measurements/start'), highlighted: false },
      { value: 'end', label: text('tools/toolkit/measurements/end'), highlighted: false },
      { value: 'both', label: text('tools/toolkit/measurements/both'), highlighted: false },
    ];
    const panel = {
      isLength: false,
      isAngle: false,
      isPaused: false,
      ...settings,
      moveOptions,
      isTutorialPlaying: isTutorialPlaying(),
      blockedByTutorialsFeatures: {},
      changeMode({ currentTarget }: Event) {
        const name = currentTarget instanceof HTMLButtonElement && currentTarget.name;
        const mode = MODES.find((one) => one === name);
        if (mode) void front.press(mode, changeMode);
      },
      settingsChanged() {
        const previous = { ...settings };
        Object.assign(settings, readPanel());
        if (tutorial?.check() === false) return;
        applySettings();
        record({ ...settings }, previous);
      },
      submitForm: (event: Event) => event.preventDefault(),
      async closeCallback() {
        if (recorder().getTutorialRecordingStatus()) recorder().recordPanelClose('Measurements', CATEGORY);
        if (isTutorialPlaying() && !player().isPanelCloseAvailable('Measurements')) {
          warn('messages/tutorials/panelCloseBlockedByTutorial');
          throw false;
        }
        if (isTutorialPlaying()) player().validatePanelClose('Measurements');
        await front.close();
      },
    };
    const readPanel = () => {
      const { moveOption, applyToEntireObject, showGuides } = panel;
      return { moveOption, applyToEntireObject, showGuides };
    };
    const write = ({ mode, ...values }: ParameterValues) => {
      Object.assign(settings, values);
      Object.assign(panel, values);
      if (mode && mode !== front.mode) front.setMode(mode as DimensionType);
    };
    tutorial?.stop();
    tutorial = followTutorial({
      model: panel,
      read: readParameters,
      write,
      played: applySettings,
      mark(expected) {
        for (const option of moveOptions) {
          const { value, validated } = expected['moveOption'] ?? { validated: true };
          option.highlighted = !validated && value === option.value;
        }
      },
    });
    if (recorder().getTutorialRecordingStatus())
      recorder().recordToolActivation(...describeStart(tool), CATEGORY, true);
    return panel;
  }

  function changeMode(mode: DimensionType): void {
    const previous = front.mode;
    front.setMode(mode);
    if (tutorial?.check() !== false) record({ mode }, { mode: previous });
  }

  const describePause = (tool: Tool) =>
    [tool.id, tool.getName(), tool.getToolbarName(), tool.tryGetHotKeyName(), CATEGORY, true] as const;

  const front = new MeasuringFront({
    caller: 'measurements',
    createPanel,
    opened() {
      settings.showGuides = true;
      applySettings();
    },
    closed() {
      tutorial?.stop();
      tutorial = undefined;
    },
    paused(tool) {
      if (recorder().getTutorialRecordingStatus()) recorder().recordToolPause(...describePause(tool));
      if (isTutorialPlaying()) player().validateToolPause(tool.id);
    },
    resumed(tool) {
      if (recorder().getTutorialRecordingStatus()) recorder().recordToolResume(...describePause(tool));
      if (isTutorialPlaying()) player().validateToolResume(tool.id);
    },
    pressKey(key) {
      if (key === 'return') void inTurn(() => Services.measurementsService.pressEnterHandler());
    },
    follow(subscriber) {
      const { TutorialActiveStepChanged } = Services.eventManagerService.Tutorial;
      TutorialActiveStepChanged.subscribe(subscriber, lockLabels);
      lockLabels();
      return () => {
        for (const at of [0, 1]) light(at, false);
      };
    },
  });

  function restoreSettings({ moveMode, activeMode, applyToEntireObject, showGuides }: MeasurementsParameters): void {
    Object.assign(settings, { moveOption: moveMode, applyToEntireObject, showGuides });
    if (front.panel) Object.assign(front.panel, settings);
    if (activeMode !== front.mode) front.setMode(activeMode);
    applySettings();
  }

  return {
    ...front.hooks,
    resetParameters() {
      Object.assign(settings, DEFAULTS);
      // What is being measured goes on.
      if (!front.panel) front.mode = 'length';
      applySettings();
    },
    getStoredParameters() {
      const tool = Services.toolsAPI.Toolkit.resolveTool('measurements');
      const { moveOption: moveMode, applyToEntireObject, showGuides } = settings;
      const state = { isActive: tool.isActive(), isPaused: tool.isPaused() };
      return { ...state, moveMode, activeMode: front.mode, applyToEntireObject, showGuides };
    },
    async setParametersFromTutorialUndoRedo(parameters) {
      const stored = parameters as MeasurementsParameters;
      const { Toolkit, dynamicTransform } = Services.toolsAPI;
      const tool = Toolkit.resolveTool('measurements');
      const isWanted = stored.isActive || stored.isPaused;
      if (!isWanted && !tool.isInactive()) await front.close();
      if (isWanted && (tool.isInactive() || (tool.isPaused() && stored.isActive))) await Toolkit.activate(tool);
      restoreSettings(stored);
      if (stored.isPaused && tool.isActive()) await dynamicTransform.tryPause();
    },
  };
});
