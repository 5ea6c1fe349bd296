import { Services } from '../../core/services';
import type { ProgressDialogOptions } from './dialogsHelper';
import { takeKeyboard } from './keyboardHolders';
import { LongOperationState, type OperationNotification } from './longOperationState';
import type { ModalHandle } from './modalsProvider';

const TEMPLATE = 'ui/dialogs/multi-stage-progress-dialog.html';
/** The dialog opens by itself: an Enter that comes this soon was typed for the field that had the focus before. */
const TIME_TO_NOTICE = 500;

interface Stage {
  operationName: string;
  isFinite: boolean;
  max: number;
  value: number;
  isDanger: boolean;
  isInfo: boolean;
  type: 'danger' | 'info';
  /** A newer stage exists; this one is hidden. */
  done: boolean;
  showCancelButton: boolean;
  skipButton: { visible: boolean; text: string; enabled: boolean; clickHandler(): void };
  showInfiniteProgress: boolean;
  showFiniteProgress: boolean;
  usedProgressMessage: string;
  widthLiteral: string;
}

interface ProgressModel {
  status: LongOperationState;
  clickCancel(event: MouseEvent): void;
  /** The dialog has been there for long enough to be answered by a key. */
  isNoticed: boolean;
  progressMessages: { cancelText: string; infiniteText: string; abortingText: string };
  webglSupport: boolean;
  /** Where users can see what their browser lacks. */
  webglTestPage: string;
  showAppLogo: boolean;
  showProgressRing: boolean;
  showTimeLeft: boolean;
  contentCSSClasses: string;
  showCancelButton: boolean;
  progress: { timeLeft: string };
  stages: Stage[];
}

function makeModel(status: LongOperationState, options: ProgressDialogOptions): ProgressModel {
  const { tryResolveString } = Services.localizationService;
  const { showAppLogo = false, showProgressRing = false, showTimeLeft = false } = options;
  const model: ProgressModel = {
    status,
    clickCancel({ detail }) {
      const isByPointer = detail > 0;
      if (isByPointer || model.isNoticed) status.requestForOperationAbort();
    },
    isNoticed: false,
    progressMessages: {
      cancelText: tryResolveString('buttons/cancel') || 'Cancel',
      infiniteText: tryResolveString('messages/workingOnLongOperation'),
      abortingText: tryResolveString('messages/abortingLongOperation'),
    },
    webglSupport: Services.browserDetector.isOpenGLAvailable,
    webglTestPage: document.querySelector<HTMLMetaElement>('meta[name="WEBGL-TEST-URL"]')?.content ?? '',
    showAppLogo,
    showProgressRing,
    showTimeLeft,
    contentCSSClasses: showAppLogo ? 'startup-progress-dialog ' : '',
    showCancelButton: false,
    progress: { timeLeft: status.progress.timeLeft },
    stages: [],
  };
  return model;
}

/** How much of the counted work is done, in percent. */
function readShare({ progress: { processedCount, totalItems } }: LongOperationState): number {
  return totalItems > 0 ? Math.min(100, (100 * processedCount) / totalItems) : 0;
}

function readSkipButton({ skipOptions }: LongOperationState) {
  const { enabled, skippingNow, buttonText } = skipOptions;
  return { visible: enabled, enabled: enabled && !skippingNow, text: buttonText };
}

function makeStage(state: LongOperationState): Stage {
  const { operationName, aborting, progress } = state;
  return {
    operationName,
    isFinite: state.isFinite,
    max: state.isFinite ? progress.totalItems : 100,
    value: state.isFinite ? progress.processedCount : 100,
    isDanger: aborting,
    isInfo: !aborting,
    type: aborting ? 'danger' : 'info',
    done: false,
    showCancelButton: false,
    skipButton: { ...readSkipButton(state), clickHandler: () => state.tryInitiateSkip() },
    showInfiniteProgress: false,
    showFiniteProgress: false,
    usedProgressMessage: '',
    widthLiteral: '',
  };
}

function chooseMessage(state: LongOperationState, { progressMessages }: ProgressModel): string {
  if (state.aborting) return progressMessages.abortingText;
  if (state.isFinite) return `${Math.round(readShare(state))}%`;
  return state.operationName || progressMessages.infiniteText;
}

function refreshModel(model: ProgressModel, state: LongOperationState, type: OperationNotification): void {
  const { stages } = model;
  let stage = stages.at(-1);
  if (!stage || type === 'newStage') {
    if (stage) stage.done = true;
    stage = makeStage(state);
    stages.push(stage);
  }
  // What was set before the dialog stood on the screen counts, too.
  if (type === 'settingsUpdate' || type === 'processStarted') {
    stage.operationName = state.operationName;
    Object.assign(stage.skipButton, readSkipButton(state));
  }
  model.showCancelButton = state.cancellable && !state.aborting;
  model.progress.timeLeft = state.progress.timeLeft;
  stage.showInfiniteProgress = !state.aborting && !state.isFinite;
  stage.showFiniteProgress = !state.aborting && state.isFinite;
  stage.usedProgressMessage = chooseMessage(state, model);
  stage.widthLiteral = `width :${readShare(state).toFixed(1)}%`;
}

function chooseSize({ showAppLogo, showProgressRing, modalSize }: ProgressDialogOptions): string {
  if (showAppLogo) return 'lg';
  return showProgressRing ? 'sm' : (modalSize ?? '');
}

/** Opens the dialog that follows the operation until that is completed or cancelled. */
function openDialog(state: LongOperationState, options: ProgressDialogOptions): void {
  const { templatesManager, modalsProvider } = Services;
  const model = makeModel(state, options);
  const stop = () => (state.skipOptions.enabled ? state.tryInitiateSkip() : state.requestForOperationAbort());
  const releaseKeyboard = takeKeyboard({ esc: stop }, true);
  // The key or click that follows the end of the work belongs to the editor again, without waiting for a refresh.
  state.callbacks.settled.add(releaseKeyboard);
  refreshModel(model, state, 'processStarted');

  function follow(modal: ModalHandle): void {
    setTimeout(() => {
      model.isNoticed = true;
    }, TIME_TO_NOTICE);
    const close = () => void modal.close();
    state.callbacks.settled.add(close);
    state.attachCallbackForUIRefresh((_, type) => {
      if (state.canceled || state.completed) {
        close();
        return;
      }
      refreshModel(model, state, type);
      modal.updateIfBound();
    });
  }

  templatesManager.subscribeForTemplate(TEMPLATE, () => {
    const modal = modalsProvider.open({
      model,
      templateUrl: TEMPLATE,
      keyboard: false,
      backdrop: 'static',
      mandatory: true,
      modalId: options.modalId,
      leavesField: options.leavesField,
      size: chooseSize(options),
    });
    modal.opened.then(() => follow(modal));
    modal.result.then(releaseKeyboard, releaseKeyboard);
  });
}

export function showProgressDialog(
  operationName?: string,
  cancellable?: boolean,
  totalItems?: number,
  processedCount?: number,
  options: ProgressDialogOptions = {},
): LongOperationState {
  const state = new LongOperationState(operationName, cancellable, totalItems, processedCount);
  openDialog(state, options);
  return state;
}

let startupOperation: LongOperationState | undefined;

/** The one operation under which the application starts; it stays after its end. */
export function getApplicationStartupOperation(): LongOperationState {
  if (startupOperation) return startupOperation;
  document.getElementById('splashScreen')?.setAttribute('hidden', '');
  const operation = showProgressDialog('Starting up..', false, undefined, undefined, { showAppLogo: true });
  startupOperation = operation;
  Services.eventManagerService.Central.Application.Loaded.subscribe('services/dialogshHelper', () => {
    if (!operation.completed) operation.markAsCompleted();
  });
  return operation;
}
