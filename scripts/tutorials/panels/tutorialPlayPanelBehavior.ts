/*
 * Drives the panel on which a tutorial is played. Events open the panel when a tutorial is loaded
 * and update the model when the active step changes. Two positions are kept apart: the player's
 * active step, and the step shown, which the preview functions move back and forth no further than
 * the active one. Every change of the shown step ends in `#show`, which derives the texts and
 * flags from one index. Opening takes two stages: `openTXT` empties the scene, then `loadFile`
 * checks and starts the chosen file.
 */
import type { StepIndices } from '../../../kernel/tutorial/tutorial';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import { emptyScene } from '../cleanUp';
import { attachPanel, confirm, inform, openDialog, readChosenFile, startDragging } from './panelFrame';

const SUBSCRIBER = 'tutorialPlayPanelBehavior';
const NO_TEXTS = { title: '', stepDescription: '', actionType: '', detailsDescription: '' };

const player = () => Services.tutorialModeService;
const autoPlay = () => Services.predefinedTutorialAutoPlayingHandlers;

function canPerformStep(): boolean {
  const [tutorial, step] = [player().getActiveTutorial(), player().getActiveStep()];
  return tutorial !== undefined && step !== null && autoPlay().isStepHandlerAvailable(tutorial, step);
}

/** Its functions are bound to buttons, so they are called on their own. */
class TutorialPlayPanelModel {
  hasTutorial = false;
  stepHandlerAvailable = false;
  title = '';
  stepDescription = '';
  actionType = '';
  detailsDescription = '';
  /** Of the step that is shown, counted from 1; its group and its place there count from 0. */
  currentStep = 0;
  currentGroup = 0;
  currentGroupStep = 0;
  stepAmount = 0;
  /** The step that is shown is the active one. */
  isCurrentStep = true;
  isFirstStep = true;
  readonly startDragging = startDragging;

  showActiveStep = (): void => {
    // Without an active step the defaults hand index -1 to `#show`, so the number shown becomes 0;
    // if there is no tutorial either, the step counts as both first and current.
    const {
      currentStep = -1,
      currentGroup = -1,
      currentGroupStep = -1,
      stepAmount = 0,
    } = player().getActiveStep() ?? {};
    this.hasTutorial = player().isTutorialMode();
    this.stepAmount = stepAmount;
    this.stepHandlerAvailable = canPerformStep();
    this.#show(currentStep, { groupId: currentGroup, stepId: currentGroupStep });
  };

  /** Pictures and textures stay until a tutorial is accepted, so that an undo brings the objects back whole. */
  openTXT = async (): Promise<void> => {
    if (this.hasTutorial) inform('messages/tutorials/finishTutorial');
    else if (await confirm('messages/tutorials/tutorialOpening')) {
      await Services.tutorialService.closeActiveToolsAndPanels(false);
      emptyScene();
      document.getElementById('playTutorialSelector')?.click();
    }
  };

  loadFile = async (event: Event): Promise<void> => {
    const saved = await readChosenFile(event);
    if (saved === undefined) return;
    // Checked before anything is started, so an unsuitable file leaves the player as it was.
    if (!player().isStringDataCorrect(saved)) {
      warn('messages/tutorials/loadedTutorialDoesntHaveStep');
      return;
    }
    await player().startLoadedTutorial(saved);
    // Read only after the start has finished, so that the welcome dialog names the tutorial just
    // loaded.
    const tutorial = player().getActiveTutorial();
    const welcome = { name: tutorial?.getTitle(), description: tutorial?.getDescription() };
    openDialog('object-sharing-modal', 'welcome-tutorial-modal.html', welcome);
  };

  finish = async (): Promise<void> => {
    if (!this.hasTutorial) inform('messages/tutorials/noTutorialToFinish');
    else if (await confirm('messages/tutorials/finishTutorialPlaying')) await player().finish(true);
  };

  closeTutorialPanel = async (): Promise<void> => {
    // The question is put only while a tutorial is being played; an idle panel closes at once.
    if (this.hasTutorial && !(await confirm('messages/tutorials/finishTutorialPlaying'))) return;
    await player().finish(true);
    Services.tutorialPanelManagerService.closePlayPanel();
  };

  nextStep = async (): Promise<void> => {
    const [tutorial, step] = [player().getActiveTutorial(), player().getActiveStep()];
    if (!tutorial || !step || !canPerformStep()) {
      inform('messages/tutorials/nextStepCannotUse');
      return;
    }
    // Off while the handler runs, then asked anew, since the step that is active afterwards may
    // have no handler.
    this.stepHandlerAvailable = false;
    await autoPlay().invokeStepHandler(tutorial, step);
    this.stepHandlerAvailable = canPerformStep();
  };

  firstStepPreview = (): void => {
    if (this.hasTutorial) this.#show(0, { groupId: 0, stepId: 0 });
  };

  prevStepPreview = (): void => {
    const tutorial = player().getActiveTutorial();
    if (!tutorial || this.isFirstStep) return;
    // `currentStep` counts from 1 but `#show` wants an index from 0: with step 3 shown, the
    // previous index is 3 - 2 = 1. The indices of the group come from the tutorial, because the
    // previous step may lie in another group.
    this.#show(this.currentStep - 2, tutorial.getPrevStepIndices(this.currentGroup, this.currentGroupStep));
  };

  nextStepPreview = (): void => {
    const tutorial = player().getActiveTutorial();
    // `currentStep` already equals the index of the following step: with step 3 shown, index 3 is
    // step 4. The active step is the limit, so steps not yet reached can't be previewed.
    if (!tutorial || this.isCurrentStep) inform('messages/tutorials/moveToUnfinishStep');
    else this.#show(this.currentStep, tutorial.getNextStepIndices(this.currentGroup, this.currentGroupStep));
  };

  lastStepPreview = (): void => {
    if (this.isCurrentStep) inform('messages/tutorials/moveToUnfinishStep');
    else this.showActiveStep();
  };

  #show(index: number, { groupId, stepId }: StepIndices): void {
    // The texts are copied onto the model's fields of the same names. The empty set is needed when
    // there is no preview, or the texts of the step shown before would remain.
    Object.assign(this, player().getStepPreviewData(index, groupId, stepId) ?? NO_TEXTS);
    this.currentStep = index + 1;
    this.currentGroup = groupId;
    this.currentGroupStep = stepId;
    // The fallback matches the -1 that `showActiveStep` passes when there is no tutorial.
    this.isCurrentStep = index === (player().getActiveTutorial()?.getActiveStepIndex() ?? -1);
    this.isFirstStep = index <= 0;
  }
}

Services.behaviorsManager.registerBehavior(SUBSCRIBER, {
  dependencies: ['eventManagerService'],
  attach(panel, { Tutorial }) {
    const model = new TutorialPlayPanelModel();
    Tutorial.TutorialLoaded.subscribe(SUBSCRIBER, () => Services.tutorialPanelManagerService.openPlayPanel());
    // Handed over without a wrapper, which works because an arrow function keeps its `this`.
    Tutorial.TutorialActiveStepChanged.subscribe(SUBSCRIBER, model.showActiveStep);
    attachPanel(panel, 'play-panel.html', model, SUBSCRIBER);
  },
});
