/*
 * Drives the panel on which a tutorial is recorded, looked through and edited. Recorder events
 * feed the model: a changed number of steps reloads the rows and shows the newest, and a changed
 * status sets `recordingInProgress`, which several buttons check first. Moving between steps ends
 * in `#show`, which keeps the position within the rows, while text edits go to the shown row and
 * to the recorder's tutorial. Starting and resetting share `beginAfresh`, which clears the
 * workspace before the recorder is called.
 */
import { MathUtils } from 'three';
import { countKeywords } from '../../../kernel/tutorial/steps';
import type { StepTextName, Tutorial, TutorialStepRow } from '../../../kernel/tutorial/tutorial';
import { delay } from '../../core/delay';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import { longWork } from '../../tools/longWork';
import { emptyScene } from '../cleanUp';
import { attachPanel, confirm, inform, startDragging } from './panelFrame';
import { openEditDialog, openSaveDialog } from './recordDialogs';

const SUBSCRIBER = 'tutorialRecordPanelBehavior';
/** What the emptied scene sets off has died down by then, and is not recorded. */
const PAUSE_BEFORE_START = 1000;
const PAUSE_BEFORE_RESET = 500;

type Field = HTMLInputElement | HTMLTextAreaElement;

const recorder = () => Services.tutorialRecordService;

const fieldOf = ({ currentTarget }: Event): Field | undefined =>
  currentTarget instanceof HTMLInputElement || currentTarget instanceof HTMLTextAreaElement ? currentTarget : undefined;

/**
 * The steps run strictly in turn inside `longWork`. If one of them fails, `begin` isn't reached,
 * so the recorder is neither started nor reset on a half-cleared workspace.
 */
async function beginAfresh(text: string, pause: number, begin: () => void): Promise<void> {
  const run = async () => {
    Services.mainService.removeReferenceImages();
    await Services.tutorialService.closeActiveToolsAndPanels(true);
    emptyScene();
    // Comes after the scene is emptied, so that an undo can't reach back past the fresh start.
    await Services.undoRedoLogService.clearUndoLogs();
    await delay(pause);
    begin();
  };
  // The author has been told of a failure.
  await longWork({ text, cancellable: false, run }).catch(() => {});
}

/** The recorded tutorial, unless there is none or it has no steps, which the user is told. */
function findFinishedWork(noTutorialKey: string): Tutorial | undefined {
  const tutorial = recorder().getActiveTutorial();
  if (!tutorial) inform(noTutorialKey);
  else if (tutorial.getStepAmount() === 0) warn('messages/tutorials/tutorialDoesntHaveStep');
  else return tutorial;
  return undefined;
}

/** Its functions are bound to buttons, so they are called on their own. */
class TutorialRecordPanelModel {
  hasTutorial = false;
  hasStep = false;
  recordingInProgress = false;
  stepAmount = 0;
  /** Counted from 1; 0 while no step is shown. */
  currentStepIndex = 0;
  /**
   * The element of `#rows` that is shown; the edit functions change it in place.
   */
  currentStep: TutorialStepRow | undefined = undefined;
  isFirstStep = true;
  isLastStep = true;
  readonly startDragging = startDragging;
  #rows: TutorialStepRow[] = [];

  /** Shows the newest step. */
  refresh(): void {
    const tutorial = recorder().getActiveTutorial();
    this.#rows = tutorial?.getStepsForUI() ?? [];
    this.hasTutorial = tutorial !== undefined;
    this.stepAmount = this.#rows.length;
    this.hasStep = this.stepAmount > 0;
    // Has to come last, because `#show` relies on the rows, `hasStep` and `stepAmount` set above.
    // The amount is also the number of the last step, since steps are shown counted from 1.
    this.#show(this.stepAmount);
  }

  startRecording = async (): Promise<void> => {
    // Starting clears the workspace, so the user is asked in either case; only the wording depends
    // on whether unsaved work exists.
    const question = recorder().hasUnsavedTutorial()
      ? 'messages/tutorials/confirmRecordingOverUnsaved'
      : 'messages/tutorials/confirmRecording';
    if (this.recordingInProgress) warn('messages/tutorials/tutorialRecordAlreadyActive');
    else if (await confirm(question)) {
      // The recorder's function is passed on its own and called after the pause, so it has to work
      // without its receiver.
      await beginAfresh('messages/tutorials/preparingRecording', PAUSE_BEFORE_START, recorder().startTutorialRecording);
    }
  };

  stopRecording = (): void => recorder().stopTutorialRecording();

  reset = async (): Promise<void> => {
    if (!this.hasTutorial) inform('messages/tutorials/noTutorialToReset');
    else if (await confirm('messages/tutorials/resetTutorial')) {
      await beginAfresh('messages/tutorials/resetting', PAUSE_BEFORE_RESET, recorder().reset);
    }
  };

  finish = async (): Promise<void> => {
    // Only stops the recording; the panel stays open, unlike with `closeTutorialPanel`.
    if (!this.recordingInProgress) inform('messages/tutorials/noTutorialToFinish');
    else if (await confirm('messages/tutorials/finishTutorialRecording')) this.stopRecording();
  };

  closeTutorialPanel = async (): Promise<void> => {
    // A refusal keeps both the recording and the panel. When nothing is being recorded, no
    // question is put.
    if (this.recordingInProgress && !(await confirm('messages/tutorials/finishTutorialRecording'))) return;
    this.stopRecording();
    Services.tutorialPanelManagerService.closeRecordPanel();
  };

  saveAsTXT = (): void => {
    const tutorial = findFinishedWork('messages/tutorials/noTutorialToSave');
    if (tutorial) openSaveDialog(tutorial);
  };

  shareByUrl = (): void => {
    const tutorial = findFinishedWork('messages/tutorials/noTutorialToShare');
    if (tutorial) Services.urlSharingService.openTutorialSharingModal(tutorial);
  };

  edit = async (): Promise<void> => {
    // The question is put only if there is unsaved work that loading another tutorial would
    // replace.
    if (this.recordingInProgress) warn('messages/tutorials/functionalityBlockedByTutorial');
    else if (!recorder().hasUnsavedTutorial() || (await confirm('messages/tutorials/confirmEditing'))) openEditDialog();
  };

  firstStep = (): void => this.#show(1);
  lastStep = (): void => this.#show(this.stepAmount);
  /**
   * Stepping past either end is harmless, as `#show` clamps the number.
   */
  prevStep = (): void => this.#show(this.currentStepIndex - 1);
  nextStep = (): void => this.#show(this.currentStepIndex + 1);

  currentStepChanged = (event: Event): void => {
    const field = fieldOf(event);
    if (!field) return;
    const typed = Number.parseFloat(field.value);
    // With 5 steps, "2.6" shows step 3, "12" is clamped to 5, and text without a leading number
    // shows the newest step, 5.
    this.#show(Number.isNaN(typed) ? this.stepAmount : Math.round(typed));
    // Writes back the step really shown, since the typed text may have been rounded, clamped or
    // replaced.
    field.value = String(this.currentStepIndex);
  };

  editStepAction = (event: Event): void => this.#store('stepTitle', fieldOf(event));
  editStepActionType = (event: Event): void => this.#store('actionType', fieldOf(event));
  editStepDetailsDescription = (event: Event): void => this.#store('detailsDescription', fieldOf(event));

  /** Keywords are easily lost, and the learner would then be told no name. */
  editStepActionDetails = async (event: Event): Promise<void> => {
    // Taken before the question is awaited: another step may be shown by the time the user
    // answers, and the answer must still apply to the row that was edited.
    const [row, typed, tutorial] = [this.currentStep, fieldOf(event)?.value, recorder().getActiveTutorial()];
    if (!row || typed === undefined || !tutorial) return;
    const place = [row.key, row.groupId, row.stepId] as const;
    const stored = tutorial.getStepDescription(...place) ?? '';
    // The row takes the typed text at once and gets the stored text back on a refusal; the
    // tutorial is changed only when the edit is kept.
    row.stepDescription = typed;
    // Only the counts are compared, so exchanging one keyword for another raises no question,
    // while adding one does.
    const isKept =
      countKeywords(stored) === countKeywords(typed) || (await confirm('messages/tutorials/keywordRemoved'));
    if (isKept) tutorial.setStepDescription(...place, typed);
    else row.stepDescription = stored;
  };

  #store(name: StepTextName, field: Field | undefined): void {
    const row = this.currentStep;
    if (!row || !field) return;
    // Both copies are written: the row is what the panel shows, the tutorial is what gets saved.
    row[name] = field.value;
    recorder().getActiveTutorial()?.setStepText(name, field.value, row.key, row.groupId, row.stepId);
  }

  #show(stepNumber: number): void {
    // Without steps the range would be 1 to 0 and the clamp would answer 1, a step that doesn't
    // exist; hence the check of `hasStep`.
    this.currentStepIndex = this.hasStep ? MathUtils.clamp(stepNumber, 1, this.stepAmount) : 0;
    // At 0 this reads index -1, which gives undefined, and the edit functions then do nothing.
    this.currentStep = this.#rows[this.currentStepIndex - 1];
    this.isFirstStep = this.currentStepIndex <= 1;
    this.isLastStep = this.currentStepIndex === this.stepAmount;
  }
}

Services.behaviorsManager.registerBehavior(SUBSCRIBER, {
  dependencies: ['eventManagerService'],
  attach(panel, { Tutorial }) {
    const model = new TutorialRecordPanelModel();
    Tutorial.TutorialStepAmountChanged.subscribe(SUBSCRIBER, () => model.refresh());
    // Sets only the flag; the rows are reloaded by the event for the number of steps.
    Tutorial.TutorialRecordingStatusChanged.subscribe(SUBSCRIBER, () => {
      model.recordingInProgress = recorder().getTutorialRecordingStatus();
    });
    attachPanel(panel, 'record-panel.html', model, SUBSCRIBER);
  },
});
