import { Services } from '../../core/services';
import { text, warn } from '../../core/texts';
import { markWorkspace, readMarkedWorkspace, readWorkspace } from '../../tools/parameters/macroWorkspace';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import type { ExtrusionSession } from './extrusionSession';
import {
  ExtrusionMacro,
  type ExtrusionMacroStep,
  hasAmount,
  MACRO_TOOL,
  MOST_REPEATS,
  NEW_STEP,
  OPERATIONS,
  type Operation,
  unpackScenario,
} from './macro';

/** What the steps' controls tell the panel around them. */
interface MacroListener {
  model(): { macro: ExtrusionMacro; nextOperation: Operation };
  valuesChanged(): void;
  /** Steps came or went. */
  listChanged(): void;
  /** Another macro was chosen or loaded. */
  macroShown(): void;
  distanceLoaded(distance: number): void;
}

const ANGLE_LIMIT = 360;
const DISTANCE_LIMIT = 200;

/** True when the action has to be left, because a tutorial plays that does not ask for it. */
export function isRefused(action: string, isAsked: () => boolean = () => false): boolean {
  const refuses = isTutorialPlaying() && !isAsked();
  if (refuses) warn('messages/tutorials/actionBlockedByTutorial', { action });
  return refuses;
}

const listOperations = (chosen?: Operation) =>
  OPERATIONS.map((value) => ({ value, label: text(`extrusion/operations/${value}`), selected: value === chosen }));

export function describeSteps({ steps }: ExtrusionMacro): void {
  for (const step of steps) {
    const { operation } = step;
    step.hasAmount = hasAmount(operation);
    step.isLastStep = step === steps.at(-1);
    step.max = step.hasAmount
      ? DISTANCE_LIMIT
      : operation === 'rotate'
        ? ANGLE_LIMIT
        : Services.mainService.getGridSize();
    step.min = operation === 'inset' ? 0 : -step.max;
    step.availableOperations = listOperations(operation);
  }
}

/** The panel's members for steps, and what attaches the saved macros. */
export function createMacroControls(session: ExtrusionSession, listener: MacroListener) {
  const { tutorialModeService: player } = Services;

  function unpack(stored: unknown): ExtrusionMacro {
    const packed = unpackScenario(stored);
    listener.distanceLoaded(packed.amount);
    const macro = new ExtrusionMacro(packed);
    macro.convert(readMarkedWorkspace(stored), readWorkspace());
    return macro;
  }

  const members = {
    mostRepeats: MOST_REPEATS,
    availableOptions: listOperations(),
    /** What the next step does; a lesson chooses that in the step itself. */
    nextOperation: NEW_STEP.operation,
    macroChanged: () => listener.valuesChanged(),
    addSegmentOptionMacro() {
      if (isRefused('Add option', () => player.isAddStepOrSegmentAvailable(session.tool.id))) return;
      const { macro, nextOperation } = listener.model();
      macro.steps.push({ ...NEW_STEP, ...(isTutorialPlaying() ? {} : { operation: nextOperation }) });
      listener.listChanged();
      if (isTutorialPlaying()) player.stepOrSegmentAdded();
    },
    removeStep(_: Event, { step }: { step: ExtrusionMacroStep }) {
      if (isRefused('Remove macro option')) return;
      const { macro } = listener.model();
      macro.steps = macro.steps.filter((one) => one !== step);
      listener.listChanged();
    },
  };

  async function attachLibrary(): Promise<void> {
    await Services.macrosManagerFactory.integrateMacrosManagerIntoUI(
      { dataScope: 'services/extrusionToolService', itemType: 'macro' },
      listener.model(),
      {
        makeEmptyMacro: () => new ExtrusionMacro(),
        packMacro: () => markWorkspace(session.packMacro()),
        unpackMacro: ({ content }) => unpack(content),
      },
      {
        loadingMessageId: 'messages/macros/loadingList/copyOffset',
        blockLoadInTutorials: false,
        fileTool: MACRO_TOOL,
        macroShown: () => listener.macroShown(),
      },
    );
  }

  return { members, attachLibrary };
}
