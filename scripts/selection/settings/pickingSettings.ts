import type { SceneObject } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import { changeSelection } from '../../history/selectionStep';
import type { PickingParameters, RegionSelectionToolMode } from '../../tools/regionPickingModes';
import { tellControl } from '../../ui/widgets/controlEvent';
import { loopServiceOf, recordLoopClicks } from './loopClicks';
import {
  asShown,
  chooseSettings,
  createSettingsModel,
  PARAMETER_NAMES,
  type ParameterName,
  type ParameterValue,
  type SettingsModel,
} from './settingsModel';

const PATTERN: readonly ParameterName[] = [
  'segmentBased',
  'fullSelection',
  'step',
  'gap',
  'segmentsAmount',
  'selectRatio',
];
const RECORDED_LABELS = {
  fullSelection: 'Custom Patern',
  segmentsAmount: 'Devide Segments',
  step: 'Select',
  gap: 'skip',
};
/** A tutorial can't tell objects' parts apart. */
const REFUSED_FOR_OBJECTS: Partial<Record<ParameterName, string>> = {
  partSelection: 'Part selection',
  deepSelection: 'Angle Based Tolerance',
};
const SLIDER_IDS = { segmentsAmount: 'loopSelection_segments', selectRatio: 'loopSelection_ratio' } as const;
/** A slider that is still held writes its own value back. */
const REWRITE_DELAY = 100;

/** What the settings are for, and which of them mean anything there. */
const describeSubject = (mode: RegionSelectionToolMode, objects: readonly SceneObject[]): string =>
  JSON.stringify([objects.map(({ uuid }) => uuid), chooseSettings(mode.getName(), objects)]);

/** The controls of one opening of the panel, kept in step with the parameters of its mode. */
export class PickingSettings {
  readonly mode: RegionSelectionToolMode;
  readonly model: SettingsModel;
  /** Outlives the panel. */
  readonly #loop: { elements: number };
  #subject: string;

  constructor(mode: RegionSelectionToolMode, loop: { elements: number }, closeCallback: () => Promise<void>) {
    this.mode = mode;
    this.#loop = loop;
    this.#subject = describeSubject(mode, Services.threejsService.getSelectedObjects());
    mode.setParameters({ partSelection: false, loopSelection: false, ringSelection: false });
    this.model = createSettingsModel(mode.getName(), mode.getParameters(), (name) => this.#change(name), closeCallback);
  }

  /** In the terms of the mode; the control follows. */
  set(name: ParameterName, value: ParameterValue): void {
    this.mode.setParameters({ [name]: value });
    if (value && name === 'loopSelection') this.mode.setParameters({ ringSelection: false });
    if (value && name === 'ringSelection') this.mode.setParameters({ loopSelection: false });
    this.showParameters();
  }

  showParameters(): void {
    const { model } = this;
    const parameters = this.mode.getParameters();
    for (const name of PARAMETER_NAMES) model.tool[name].value = asShown(name, parameters[name]);
    model.showRingLoopSettings =
      (model.showLoopSelection && parameters.loopSelection) || (model.showRingSelection && parameters.ringSelection);
  }

  limit(name: keyof typeof SLIDER_IDS, most: number): void {
    const max = Math.max(most, 1);
    const value = Math.min(this.mode.getParameters()[name], max);
    this.model.tool[name].max = max;
    this.set(name, value);
    const newLimits = { min: 1, max, value };
    tellControl(SLIDER_IDS[name], 'slider:limits-changed', { newLimits });
    tellControl(`${SLIDER_IDS[name]}_editable`, 'rightbox:limits-changed', { newLimits, skipValueUpdate: true });
  }

  hasOtherPatternThan(other: PickingParameters): boolean {
    const parameters = this.mode.getParameters();
    return PATTERN.some((name) => parameters[name] !== other[name]);
  }

  renewLoop(): void {
    loopServiceOf(this.mode.getName())?.updateSelectionLoop();
  }

  forgetLoop(): void {
    Services.regionSelectionService.clearLoopSelection();
    Object.assign(this.model.tool, { isStartPointSelected: false, loopOrRingSelected: false });
  }

  followObjects(): void {
    const objects = Services.threejsService.getSelectedObjects();
    const shown = chooseSettings(this.mode.getName(), objects);
    this.forgetLoop();
    // An undo selects the same objects anew, and the user goes on as before.
    const subject = describeSubject(this.mode, objects);
    if (subject === this.#subject) return;
    this.#subject = subject;
    this.mode.onPanelClose();
    Object.assign(this.model, shown, { showPartSelection: shown.showPartSelection && objects.every(isMesh) });
    this.showParameters();
  }

  startLoop(): void {
    const { tutorialRecordService: recorder } = Services;
    if (recorder.getTutorialRecordingStatus()) recorder.registerSelectionChangeIfNeeded();
    Object.assign(this.model.tool, { isStartPointSelected: true, loopOrRingSelected: false });
  }

  finishLoop(count: number, picks: readonly number[]): void {
    const { loopSelection } = this.mode.getParameters();
    this.forgetLoop();
    if (count === 0) {
      warn('messages/couldntFindLoopOrRing', { type: loopSelection ? 'loop' : 'ring' });
      return;
    }
    this.#loop.elements = count;
    this.limit('segmentsAmount', Math.ceil(count / 2));
    this.#limitRatio();
    this.model.tool.loopOrRingSelected = true;
    recordLoopClicks(this.mode.getName(), loopSelection, picks);
  }

  /** Sets what the step of a playing tutorial still waits for. */
  playExpected(): void {
    const { tutorialModeService: player } = Services;
    const expected = player.isTutorialMode() ? player.getAvailableParameters() : undefined;
    for (const name of PARAMETER_NAMES) {
      const { value, validated } = expected?.[name] ?? {};
      if (validated !== false) continue;
      const shown = this.#read(name, value);
      const isPattern = PATTERN.includes(name) && name !== 'segmentBased';
      const take = () => this.set(name, asShown(name, shown));
      if (isPattern) this.#changeLoop(take);
      else take();
      player.validateParameters({ [name]: shown });
    }
  }

  #read(name: ParameterName, value: unknown): ParameterValue {
    if (typeof this.mode.getParameters()[name] === 'boolean') return Boolean(value);
    const { min, max } = this.model.tool[name];
    const number = name === 'tolerance' ? Number(value) : Math.round(Number(value));
    return Math.min(Math.max(number || 0, min), max);
  }

  #limitRatio(): void {
    this.limit('selectRatio', Math.ceil(this.#loop.elements / this.mode.getParameters().segmentsAmount));
  }

  #change(name: ParameterName): void {
    const before = asShown(name, this.mode.getParameters()[name]);
    const wished = this.#read(name, this.model.tool[name].value);
    // A slider and its box both tell of one change.
    const shown = wished === before || this.#isRefused(name) ? before : this.#askTutorial(name, wished, before);
    if (shown === before) this.showParameters();
    else {
      this.#apply(name, asShown(name, shown));
      this.#record(name, shown, before);
    }
  }

  #isRefused(name: ParameterName): boolean {
    const action = this.mode.getName() === 'findObject' ? REFUSED_FOR_OBJECTS[name] : undefined;
    if (!action) return false;
    if (Services.tutorialModeService.isTutorialMode()) warn('messages/tutorials/actionBlockedByTutorial', { action });
    else if (Services.tutorialRecordService.getTutorialRecordingStatus())
      warn('messages/tutorials/functionalityBlockedByTutorial');
    else return false;
    return true;
  }

  #askTutorial(name: ParameterName, wished: ParameterValue, before: ParameterValue): ParameterValue {
    const player = Services.tutorialModeService;
    if (!player.isTutorialMode()) return wished;
    const expected = player.getAvailableParameters()?.[name];
    const kept = expected ? this.#read(name, expected.value) : before;
    const value = expected?.validated === false ? wished : kept;
    player.validateParameters({ [name]: value });
    if (typeof value === 'number') setTimeout(() => this.showParameters(), REWRITE_DELAY);
    return value;
  }

  #apply(name: ParameterName, value: ParameterValue): void {
    const take = () => {
      this.set(name, value);
      if (name === 'segmentsAmount') this.#limitRatio();
    };
    if (PATTERN.includes(name)) this.#changeLoop(take);
    else take();
    if (name === 'loopSelection' || name === 'ringSelection') this.forgetLoop();
  }

  /** While a tutorial is recorded, an undo brings back the settings from before the change too. */
  #changeLoop(change: () => void): void {
    changeSelection('selectionUpdate', () => {
      change();
      this.renewLoop();
    });
  }

  #record(name: ParameterName, value: ParameterValue, before: ParameterValue): void {
    const recorder = Services.tutorialRecordService;
    if (!recorder.getTutorialRecordingStatus()) return;
    if (!PATTERN.includes(name)) recorder.registerSelectionChangeIfNeeded();
    const tool = ['selectionSettings', 'Selection Settings', 'regionSelection'] as const;
    recorder.recordToolParameterChange(...tool, { [name]: value }, { [name]: before }, RECORDED_LABELS);
    if (PATTERN.includes(name)) recorder.refreshCurrentSelectionMap();
  }
}
