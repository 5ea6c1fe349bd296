import { Services } from '../../core/services';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import { isAwaited } from '../../tools/tutorialSettings';
import type { ExpectedParameters } from '../../tutorials/tutorialModeService';
import { AXES, type CopyOffsetMacro, type CopyOffsetStep, NO_OFFSET, OPERATIONS, type StoredStep } from './macro';

/** A control that is being changed writes its own value once more. */
const CHECK_DELAY = 100;
const BUTTONS = ['loadMacro', 'removeMacro', 'saveMacro', 'multipleCopies', 'clearMacro'];
const STEP_FIELDS = ['operation', ...AXES] as const;

type StepValues = Record<(typeof STEP_FIELDS)[number], unknown>;

export interface TaughtPanel {
  macro: CopyOffsetMacro;
  isTutorialPlaying: boolean;
  blockedByTutorialsFeatures: Record<string, boolean>;
}

export const removeButtonOf = (index: number): string => `macroStepRemove_${index}`;

const player = () => Services.tutorialModeService;
const readExpected = (): ExpectedParameters => (isTutorialPlaying() && player().getAvailableParameters(true)) || {};
const toValues = ({ operationId: operation, x, y, z }: StoredStep): StepValues => ({ operation, x, y, z });

function toStored({ operation, x, y, z }: StepValues): StoredStep {
  const operationId = OPERATIONS.find((known) => known === operation) ?? NO_OFFSET.operationId;
  return { operationId, x: Number(x), y: Number(y), z: Number(z) };
}

/** Holds the panel's values to what the step of a playing tutorial asks for, and marks what that is. */
export class MacroTutorial {
  /** What the tutorial has accepted for each step of the macro. */
  readonly #validated = new WeakMap<CopyOffsetStep, StepValues>();
  readonly #timers = new Set<ReturnType<typeof setTimeout>>();

  /** `refresh` shows values that were written here. */
  constructor(
    private readonly panel: TaughtPanel,
    private readonly refresh: () => void,
  ) {}

  highlight(): void {
    const { panel } = this;
    const isPlaying = isTutorialPlaying();
    const expected = readExpected();
    const blocked = panel.blockedByTutorialsFeatures;
    panel.isTutorialPlaying = isPlaying;
    for (const name of ['amountOfCopies', 'amount']) blocked[name] = isPlaying && !isAwaited(expected, name);
    for (const id of BUTTONS) blocked[id] = isPlaying && !player().isButtonPressAvailable(id);
    blocked['addOption'] = isPlaying && !player().isAddStepOrSegmentAvailable('copyOffset');
    const focus = isPlaying ? this.#findFocus() : undefined;
    for (const step of panel.macro.steps) {
      const marks = STEP_FIELDS.map((name) => step === focus && isAwaited(expected, name));
      [step.highlightOperation, step.highlightX, step.highlightY, step.highlightZ] = marks;
      step.highlightRemove = isPlaying && player().isButtonPressAvailable(removeButtonOf(step.index));
      step.highlightStep = step.highlightRemove || marks.includes(true);
      step.offsetOptions = step.offsetOptions.map((option) => ({
        ...option,
        highlighted: step.highlightOperation && option.value === expected['operation'].value,
      }));
    }
  }

  stepChanged(step: CopyOffsetStep): void {
    this.#checkSoon(() => this.#checkStep(step));
  }

  amountChanged(): void {
    this.#checkSoon(() => {
      const expected = readExpected();
      const { macro } = this.panel;
      const wanted = isAwaited(expected, 'amountOfCopies')
        ? macro.amountOfCopies
        : Number(expected['amountOfCopies']?.value ?? 1);
      if (wanted === macro.amountOfCopies) this.#validateAmount();
      else macro.amountOfCopies = wanted;
    });
  }

  playStep(): void {
    const expected = readExpected();
    const step = this.#findFocus();
    if (isAwaited(expected, 'amountOfCopies'))
      this.panel.macro.amountOfCopies = Number(expected['amountOfCopies'].value);
    if (step && STEP_FIELDS.some((name) => isAwaited(expected, name))) {
      const values = toValues(step.read());
      for (const name of STEP_FIELDS) if (isAwaited(expected, name)) values[name] = expected[name].value;
      step.write(toStored(values));
      this.#validateStep(step);
    }
    if (isAwaited(expected, 'amountOfCopies')) this.#validateAmount();
    this.refresh();
  }

  stop(): void {
    for (const timer of this.#timers) clearTimeout(timer);
  }

  #findFocus(): CopyOffsetStep | undefined {
    return this.panel.macro.steps.at(Number(player().getAdditionalData()?.['stepIndex'] ?? -1));
  }

  #checkSoon(check: () => void): void {
    if (!isTutorialPlaying()) return;
    const timer = setTimeout(() => {
      this.#timers.delete(timer);
      if (!isTutorialPlaying()) return;
      check();
      this.refresh();
    }, CHECK_DELAY);
    this.#timers.add(timer);
  }

  #checkStep(step: CopyOffsetStep): void {
    const kept = this.#validated.get(step);
    if (step !== this.#findFocus()) {
      if (kept) step.write(toStored(kept));
      return;
    }
    const expected = readExpected();
    const values = toValues(step.read());
    const wanted = { ...(kept ?? toValues(NO_OFFSET)) };
    for (const name of STEP_FIELDS) {
      if (expected[name]) wanted[name] = expected[name].validated ? expected[name].value : values[name];
    }
    if (JSON.stringify(toStored(wanted)) === JSON.stringify(step.read())) this.#validateStep(step);
    else step.write(toStored(wanted));
  }

  #validateStep(step: CopyOffsetStep): void {
    const values = toValues(step.read());
    if (player().validateParameters(values, false, true)) this.#validated.set(step, values);
  }

  #validateAmount(): void {
    player().validateParameters({ amountOfCopies: this.panel.macro.amountOfCopies });
  }
}
