import { Services } from '../../core/services';
import { text } from '../../core/texts';
import { isTutorialAtWork } from '../../tools/tutorialGate';
import type { ModalHandle } from '../../ui/dialogs/modalsProvider';
import { TourRun } from './tourRun';
import { TOUR_ORDER, type TourStepName } from './tourSteps';

const SUBSCRIBER = 'welcomeTour';
const TEMPLATE = '~currentDeployment/modules/welcomeTour/templates/tour-step-popup.html';

const findUser = () => Services.authClient.tryGetUserData();
/** Keeps the tour shut until the browser's window closes. */
const closedKey = () => `welcomeMessageClosed-${findUser()?.id}`;

function isEditorBusy(): boolean {
  const { hotKeysService, blockingService, toolsAPI } = Services;
  return (
    hotKeysService.isInModalMode() ||
    blockingService.getBlockState() ||
    toolsAPI.complexTransform.chosen() ||
    isTutorialAtWork()
  );
}

/** Whether the tour may open without being asked for. */
const isWelcome = (): boolean =>
  !findUser()?.welcomeMessageSeen && sessionStorage.getItem(closedKey()) !== 'true' && !isEditorBusy();

/** The popup, from its opening to its end. */
class Tour {
  readonly #run = new TourRun();
  readonly #ended: () => void;
  readonly #popup: ModalHandle;
  #isEnding = false;
  readonly model = {
    modalTitle: `1/${TOUR_ORDER.length}`,
    title: '',
    description: '',
    currentStep: undefined as TourStepName | undefined,
    nextStep: undefined as TourStepName | undefined,
    previousStep: undefined as TourStepName | undefined,
    /** From the start on: the first step is on its way. */
    inTransition: true,
    actionButton: { text: text('tour/next'), action: () => this.#move('nextStep') },
    previousActionButton: { action: () => this.#move('previousStep') },
    finishGuideCheckBoxLabel: text('tour/turnOff'),
    tips: { isTurnedOff: false },
    closePopup: () => {
      sessionStorage.setItem(closedKey(), 'true');
      void this.#finish();
    },
  };

  constructor(ended: () => void) {
    this.#ended = ended;
    this.#popup = Services.dialogsHelper.openCustomDialog({
      modalId: 'tour-step-popup',
      templateUrl: TEMPLATE,
      backdrop: false,
      keyboard: false,
      keys: { esc: () => void this.#finish() },
      model: this.model,
    });
    this.#popup.opened.then(() => {
      if (this.#isEnding) return;
      this.#run.begin();
      this.#goTo(TOUR_ORDER[0]);
    });
    this.#popup.result.catch(ended);
  }

  #move(way: 'nextStep' | 'previousStep'): void {
    const { model } = this;
    if (this.#isEnding) return;
    if (model.inTransition) Services.notificationsManager.info(text('tour/wait'));
    else if (model[way]) this.#goTo(model[way]);
    else if (way === 'nextStep') void this.#finish();
  }

  async #goTo(name: TourStepName): Promise<void> {
    const place = TOUR_ORDER.indexOf(name);
    const nextStep = TOUR_ORDER[place + 1];
    const { model } = this;
    model.inTransition = true;
    Object.assign(model, {
      modalTitle: `${place + 1}/${TOUR_ORDER.length}`,
      title: text(`tour/steps/${name}/title`),
      description: text(`tour/steps/${name}/description`),
      currentStep: name,
      nextStep,
      previousStep: TOUR_ORDER[place - 1],
    });
    model.actionButton.text = text(nextStep ? 'tour/next' : 'tour/finish');
    await this.#run.goTo(name);
    model.inTransition = false;
  }

  /** The popup holds the keyboard until nothing of the tour is left in the editor. */
  async #finish(): Promise<void> {
    if (this.#isEnding) return;
    this.#isEnding = true;
    if (this.model.tips.isTurnedOff) sessionStorage.setItem(closedKey(), 'true');
    await this.#run.finish();
    await this.#popup.dismiss();
    const seen = { welcomeMessageSeen: true, userId: findUser()?.id };
    Services.HttpService.sendJSONBeacon('/welcome-message-seen', seen, Services.authClient);
    this.#ended();
  }
}

/** Leads a new user through the areas of the editor, and whoever asks for it in the help centre. */
Services.behaviorsManager.registerBehavior('welcomeTour', {
  dependencies: ['eventManagerService'],
  attach(_element, { Central }) {
    let tour: Tour | undefined;
    Central.OpenHelpTour.subscribe((isRequested) => {
      if (tour || !(isRequested || isWelcome())) return;
      tour = new Tour(() => {
        tour = undefined;
      });
    }, SUBSCRIBER);
  },
});
