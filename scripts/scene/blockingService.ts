import { delay } from '../core/delay';
import type { NotificationName } from '../core/notificationsManager';
import { Services } from '../core/services';
import type { LongOperationState } from '../ui/dialogs/longOperationState';

export type Unblock = (message?: string, kind?: NotificationName, after?: () => void) => false | undefined;

/** Keeps the user from the scene while something works on it. */
interface BlockingService {
  /** Shows the text, then runs the work, which receives `unblock`. Nothing unblocks by itself. */
  block<Result = void>(
    text: string,
    work?: (unblock: Unblock) => Result | Promise<Result>,
  ): Promise<Result | undefined>;
  /** False while a long operation runs, which unblocks when it ends. */
  unblock: Unblock;
  blockForLongOperation(
    text: string,
    cancellable?: boolean,
    totalItems?: number,
    processedCount?: number,
    asPromise?: false,
    showTimeLeft?: boolean,
  ): LongOperationState;
  blockForLongOperation(
    text: string,
    cancellable: boolean | undefined,
    totalItems: number | undefined,
    processedCount: number | undefined,
    asPromise: true,
    showTimeLeft?: boolean,
  ): Promise<LongOperationState>;
  setDisableNewMessages(disabled: boolean): void;
  getBlockState(): boolean;
  isLongOperationInProgress(): boolean;
  tryGetCurrentBlockingOperation(): LongOperationState | undefined;
  /** Until nothing works on the scene any more. */
  whenFree(): Promise<void>;
  blockPanel(panel: Element | string): void;
  unblockPanel(panel: Element | string): void;
}

declare module '../core/services' {
  interface ServiceMap {
    blockingService: BlockingService;
  }
}

/** The page draws the dialog before the work takes the thread. */
const TIME_TO_DRAW = 150;
const CLOSING_MESSAGE_DELAY = 300;
const PANEL_COVER = 'blocked-panel';

const findPanel = (panel: Element | string) => (typeof panel === 'string' ? document.querySelector(panel) : panel);

class Blocking implements BlockingService {
  #blocked = false;
  #messagesDisabled = false;
  /** Behind the dialog of a short block. */
  #operation: LongOperationState | undefined;
  /** Its owner wanted it closed while a long operation ran. */
  #isOperationOver = false;
  /** The editor is free when the last has ended. */
  readonly #longOperations: LongOperationState[] = [];

  block = async <Result>(
    text: string,
    work?: (unblock: Unblock) => Result | Promise<Result>,
  ): Promise<Result | undefined> => {
    this.#blocked = true;
    Services.viewportService.setPauseAnimationFrame(true);
    if (this.#messagesDisabled) return undefined;
    if (this.#operation) {
      this.#operation.updateInfiniteProgress(text);
      return work?.(this.unblock);
    }
    const operation = Services.dialogsHelper.showProgressDialog(text, false, undefined, undefined, {
      showProgressRing: true,
      modalSize: 'sm',
      modalId: 'blockingModal',
      leavesField: true,
    });
    this.#operation = operation;
    if (!work) return undefined;
    await new Promise<void>((resolve) => operation.callbacks.waitUIReady.add(resolve));
    await delay(TIME_TO_DRAW);
    return work(this.unblock);
  };

  unblock: Unblock = (message, kind = 'success', after) => {
    if (this.#messagesDisabled) {
      this.#isOperationOver = this.#longOperations.length > 0;
      return false;
    }
    this.#blocked = false;
    this.#operation?.markAsCompleted();
    this.#operation = undefined;
    Services.viewportService.setPauseAnimationFrame(false);
    if (message) {
      setTimeout(() => Services.notificationsManager.showNotification(message, kind), CLOSING_MESSAGE_DELAY);
    }
    Services.eventManagerService.updateTextureLabelPosition();
    if (after) setTimeout(after);
    return undefined;
  };

  blockForLongOperation(...request: [string, boolean?, number?, number?, false?, boolean?]): LongOperationState;
  blockForLongOperation(
    ...request: [string, boolean | undefined, number | undefined, number | undefined, true, boolean?]
  ): Promise<LongOperationState>;
  blockForLongOperation(
    text: string,
    cancellable?: boolean,
    totalItems?: number,
    processedCount?: number,
    asPromise?: boolean,
    showTimeLeft?: boolean,
  ): LongOperationState | Promise<LongOperationState> {
    this.#blocked = true;
    this.#messagesDisabled = true;
    const operation = Services.dialogsHelper.showProgressDialog(text, cancellable, totalItems, processedCount, {
      showProgressRing: true,
      showTimeLeft: showTimeLeft === true,
    });
    this.#longOperations.push(operation);
    Services.viewportService.setPauseAnimationFrame(true);
    operation.callbacks.settled.add(() => this.#endLongOperation(operation));
    return asPromise ? Promise.resolve(operation) : operation;
  }

  setDisableNewMessages = (disabled: boolean): void => {
    this.#messagesDisabled = disabled;
  };

  getBlockState = (): boolean => this.#blocked;
  isLongOperationInProgress = (): boolean => this.#longOperations.length > 0;
  tryGetCurrentBlockingOperation = (): LongOperationState | undefined => this.#longOperations.at(-1);

  whenFree = async (): Promise<void> => {
    const findLatest = () => this.#longOperations.at(-1) ?? this.#operation;
    for (let latest = findLatest(); latest; latest = findLatest()) {
      const { settled } = latest.callbacks;
      await new Promise((resolve) => settled.add(resolve));
    }
  };

  blockPanel(panel: Element | string): void {
    const cover = document.createElement('div');
    cover.className = PANEL_COVER;
    const image = document.createElement('span');
    image.className = 'block-processing-image';
    cover.append(image);
    findPanel(panel)?.append(cover);
  }

  unblockPanel(panel: Element | string): void {
    for (const cover of findPanel(panel)?.querySelectorAll(`.${PANEL_COVER}`) ?? []) cover.remove();
  }

  #endLongOperation(operation: LongOperationState): void {
    this.#longOperations.splice(this.#longOperations.indexOf(operation), 1);
    if (this.#longOperations.length > 0) return;
    this.#blocked = false;
    this.#messagesDisabled = false;
    Services.viewportService.setPauseAnimationFrame(false);
    if (this.#isOperationOver) this.unblock();
    this.#isOperationOver = false;
  }
}

Services.addFactory('blockingService', () => new Blocking());
