import type { TutorialStep } from '../../kernel/tutorial/steps';
import type { Tutorial } from '../../kernel/tutorial/tutorial';
import { delay } from '../core/delay';
import { Services } from '../core/services';
import { pipelines } from '../core/simpleEvent';
import { text } from '../core/texts';
import { waitUntil } from './autoplay/waiting';
import type { ActiveTutorialStep } from './play/activeStep';
import { playing } from './play/playing';
import { rulesOf } from './play/stepKinds';

/** Does the steps of the playing tutorial for the learner. */
interface PredefinedTutorialAutoPlayingHandlers {
  /** False where nothing can do the step, and while something is doing it. */
  isStepHandlerAvailable(tutorial: Tutorial, step: ActiveTutorialStep): boolean;
  /** Ends when the step is done or can be tried again. */
  invokeStepHandler(tutorial: Tutorial, step: ActiveTutorialStep): Promise<void>;
  /** Until the step of that number, counted from 1, is the active one; gives up at a step that doesn't end. */
  runAutoPlayToStep(stepNumber: number): Promise<void>;
}

declare module '../core/services' {
  interface ServiceMap {
    predefinedTutorialAutoPlayingHandlers: PredefinedTutorialAutoPlayingHandlers;
  }
}

const HALF_CYCLE = 500;
const CYCLES_PER_FINALIZATION = 5;
const MOST_CYCLES = 30;
/** Many tools report a moment after they were told to act; a second try meanwhile would act twice. */
const PATIENCE_WITH_REPORT = 3000;

const isBusy = () => Services.blockingService.getBlockState() || Services.panelsManager.isToolSidebarClosing();

/** Panels learn of a step by signals, and the work of the step before may still be ending. */
async function waitForEditor(step: TutorialStep): Promise<void> {
  await waitUntil(() => !isBusy() || playing.step !== step, Number.POSITIVE_INFINITY);
  await new Promise<void>((resolve) => pipelines.frontend.schedule(resolve));
}

async function waitForReport(step: TutorialStep): Promise<void> {
  do await waitForEditor(step);
  while (!(await waitUntil(() => playing.step !== step, PATIENCE_WITH_REPORT)) && isBusy());
}

async function perform(step: TutorialStep): Promise<void> {
  try {
    await waitForEditor(step);
    if (playing.step === step) await rulesOf(step)?.findAction()?.();
    await waitForReport(step);
  } catch (error) {
    // With false a tool refuses, and has told why.
    if (error === false) return;
    globalThis.reportAppWarning(error);
    Services.notificationsManager.error(text('messages/tutorials/nextStepFailed'));
  }
}

Services.addFactory('predefinedTutorialAutoPlayingHandlers', () => {
  const atWork = new Set<TutorialStep>();

  async function runCycles(tutorial: Tutorial, target: number): Promise<void> {
    let handled: TutorialStep | undefined;
    for (let cycles = 0; playing.tutorial === tutorial && tutorial.getActiveStepIndex() < target; cycles++) {
      await delay(HALF_CYCLE);
      const step = Services.tutorialModeService.getActiveStep();
      if (!step || playing.tutorial !== tutorial || step.currentStep >= target) return;
      const isDueAgain = step.data.type === 'toolFinalization' && cycles % CYCLES_PER_FINALIZATION === 0;
      if (!playing.isEnding && (step.data !== handled || isDueAgain)) {
        if (!rulesOf(step.data)?.findAction()) return;
        handled = step.data;
        cycles = 0;
        void handlers.invokeStepHandler(tutorial, step);
      }
      if (cycles > MOST_CYCLES) return;
      await delay(HALF_CYCLE);
    }
  }

  const handlers: PredefinedTutorialAutoPlayingHandlers = {
    isStepHandlerAvailable: (tutorial, { data }) =>
      playing.tutorial === tutorial &&
      playing.step === data &&
      !atWork.has(data) &&
      rulesOf(data)?.findAction() !== undefined,
    async invokeStepHandler(tutorial, step) {
      if (!handlers.isStepHandlerAvailable(tutorial, step)) return;
      atWork.add(step.data);
      await perform(step.data);
      atWork.delete(step.data);
    },
    async runAutoPlayToStep(stepNumber) {
      const { tutorial } = playing;
      if (tutorial) await runCycles(tutorial, Math.min(stepNumber - 1, tutorial.getStepAmount()));
    },
  };
  return handlers;
});
