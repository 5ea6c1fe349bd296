import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import type { Tool } from '../../tools/tool';
import { isTutorialPlaying, isTutorialRecorded, performGated } from '../../tools/tutorialGate';
import type { ParameterValues } from '../../tutorials/tutorialModeService';
import type { ParameterLabels } from '../../tutorials/tutorialRecordService';
import type { Picker } from './attributes';
import { type ColorChange, isColorKept } from './panelRows';

export const CATEGORY = 'editObject';
/** A slider that is still held writes its own value once more. */
const WRITE_BACK_DELAY = 200;

/** What became of a change on its way through a playing tutorial. */
export interface Outcome {
  isValidated: boolean;
  wasReplaced: boolean;
}

/** A value of the panel that tutorials can ask for; a range has two. */
export interface Control {
  /** By the names that tutorials use. */
  read(): ParameterValues;
  /** The stroke waits for a promise that it answers. */
  apply(values: ParameterValues, outcome: Outcome): unknown;
  labels?: ParameterLabels;
  /** The selection's tint gives way for a moment, so that the change can be seen. */
  flashes?: boolean;
  writesBack?: boolean;
  /** For changes that have a step of their own kind. */
  record?(values: ParameterValues, before: ParameterValues): void;
}

export interface PanelButton {
  id: string;
  /** In recorded steps. */
  name: string;
  purpose: string;
  /** In the warning of a tutorial that doesn't ask for it. */
  action: string;
  flashes?: boolean;
  /** The step is recorded later, with what the button begins. */
  isRecordedLater?: boolean;
  /** False when nothing has changed that is worth a stroke. */
  perform(): unknown;
}

/** What every edit ends in. */
export interface EditEnding {
  flashColoringState(): void;
  recordToolStateChange(): void;
  showState(): void;
  keepWithoutStroke(): void;
}

export const resetButton = (id: string, perform: () => void, flashes = true): PanelButton => ({
  id,
  name: 'Reset Defaults',
  purpose: 'reset settings to defaults',
  action: 'Reset Defaults',
  flashes,
  perform,
});

/** For what no tutorial can hold; the user is told. */
export function isRefusedInTutorials(action: string): boolean {
  if (isTutorialPlaying()) warn('messages/tutorials/actionBlockedByTutorial', { action });
  else if (isTutorialRecorded()) warn('messages/tutorials/functionalityBlockedByTutorial');
  else return false;
  return true;
}

/** The one road of the panel's values and buttons: past a playing tutorial, into a recording, to one stroke. */
export class MaterialGate {
  readonly tool: Tool;
  readonly ending: EditEnding;
  readonly #controls: Control[] = [];
  readonly #buttons = new Map<string, () => Promise<unknown>>();
  readonly #timers = new Set<ReturnType<typeof setTimeout>>();
  /** The controls' values after the last finished edit; a drag changes them before it ends. */
  #accepted: ParameterValues = {};

  constructor(tool: Tool, ending: EditEnding) {
    this.tool = tool;
    this.ending = ending;
  }

  /** Answers what finishes a change of the control. */
  addControl(control: Control): (values: ParameterValues) => void {
    this.#controls.push(control);
    return (values) => {
      const isChanged = Object.keys(values).some((name) => values[name] !== this.#accepted[name]);
      if (isChanged || isTutorialPlaying()) this.#change(control, values);
    };
  }

  addButton(button: PanelButton): () => Promise<unknown> {
    const { id, name, purpose, action, isRecordedLater } = button;
    const press = async () => {
      const isStroke = await performGated({
        isExpected: (player) => player.isButtonPressAvailable(id),
        warning: 'messages/tutorials/actionBlockedByTutorial',
        warningValues: { action },
        perform: async () => (await button.perform()) !== false,
        report: (player) => player.validateButtonPress(id),
        record: isRecordedLater ? undefined : (recorder) => recorder.recordPressToolButton(id, name, purpose, CATEGORY),
      });
      if (isStroke) this.finish(button.flashes);
      else this.ending.keepWithoutStroke();
    };
    this.#buttons.set(id, press);
    return press;
  }

  press = (id: string): Promise<unknown> | undefined => this.#buttons.get(id)?.();

  /** Tutorials don't gate colours; a recording notes the picker and how the colour was chosen. */
  finishColor({ id, label, description }: Picker, change: ColorChange | undefined, flashes = false): void {
    if (isTutorialRecorded() && change?.colorChangeData && !isColorKept(change)) {
      const { tutorialRecordService: recorder } = Services;
      recorder.recordPressToolButton(id, label, description, CATEGORY);
      recorder.recordColorChange(change.colorChangeData, this.tool.id, this.tool.getName(), description, id);
    }
    this.finish(flashes);
  }

  finish(flashes = false): void {
    if (flashes) this.ending.flashColoringState();
    this.ending.recordToolStateChange();
  }

  /** After every stroke, made or undone. */
  acceptValues(): void {
    this.#accepted = Object.assign({}, ...this.#controls.map((control) => control.read()));
  }

  /** For what changes beside the strokes, perhaps in the middle of one. */
  acceptValue(name: string, value: ParameterValues[string]): void {
    this.#accepted = { ...this.#accepted, [name]: value };
  }

  /** Gives every control the value that the active step waits for. */
  autoPlay(): void {
    const expected = Services.tutorialModeService.getAvailableParameters() ?? {};
    for (const control of this.#controls) {
      const values = control.read();
      const awaited = Object.keys(values).filter((name) => expected[name]?.validated === false);
      if (awaited.length === 0) continue;
      this.#change(control, { ...values, ...Object.fromEntries(awaited.map((name) => [name, expected[name].value])) });
    }
  }

  stopTimers(): void {
    for (const timer of this.#timers) clearTimeout(timer);
    this.#timers.clear();
  }

  #change(control: Control, given: ParameterValues): void {
    const { tutorialModeService: player, tutorialRecordService: recorder } = Services;
    const names = Object.keys(given);
    const before = Object.fromEntries(names.map((name) => [name, this.#accepted[name]]));
    const values = isTutorialPlaying() ? this.#allowed(given) : given;
    const wasReplaced = names.some((name) => values[name] !== given[name]);
    const outcome = { wasReplaced, isValidated: !isTutorialPlaying() || player.validateParameters(values) };
    if (isTutorialRecorded()) {
      if (control.record) control.record(values, before);
      else
        recorder.recordToolParameterChange(this.tool.id, this.tool.getName(), CATEGORY, values, before, control.labels);
    }
    const finish = () => {
      this.finish(control.flashes);
      if (wasReplaced && control.writesBack) this.#writeBackLater(control, values, outcome);
    };
    const applied = control.apply(values, outcome);
    if (applied instanceof Promise) void applied.then(finish);
    else finish();
  }

  /** A value that the step doesn't wait for is the step's own again, or what it was. */
  #allowed(given: ParameterValues): ParameterValues {
    const expected = Services.tutorialModeService.getAvailableParameters() ?? {};
    const allow = (name: string) => {
      if (!expected[name]) return this.#accepted[name];
      return expected[name].validated ? expected[name].value : given[name];
    };
    return Object.fromEntries(Object.keys(given).map((name) => [name, allow(name)]));
  }

  #writeBackLater(control: Control, values: ParameterValues, outcome: Outcome): void {
    const timer = setTimeout(() => {
      this.#timers.delete(timer);
      if (Object.keys(values).every((name) => values[name] === this.#accepted[name])) control.apply(values, outcome);
      this.ending.showState();
    }, WRITE_BACK_DELAY);
    this.#timers.add(timer);
  }
}
