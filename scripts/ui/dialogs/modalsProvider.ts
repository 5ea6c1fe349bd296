import { Delegate } from '../../core/delegate';
import { Services } from '../../core/services';
import { promisifyResult } from '../processes/promises';
import { publishService } from '../publishService';
import type { BoundView } from '../templatesManager';
import { ModalWindow } from '../widgets/modal';
import { makeModalElement } from './modalMarkup';

export interface ModalSettings {
  modalId?: string;
  /** Literal markup of the content; wins over `templateUrl`. */
  template?: string;
  templateUrl?: string;
  modalContent?: string;
  modalContentUrl?: string;
  /** Bound to the content; gets `$close` and `$dismiss`. */
  model?: object;
  /** Whether a click beside the dialog dismisses it. */
  backdrop?: boolean | 'static';
  /** Whether Esc closes it; dialogs with their own key map say false. */
  keyboard?: boolean;
  size?: string;
  sizeClass?: string;
  /** The user can't dismiss it. */
  mandatory?: boolean;
  /** There is nothing to answer, and the user types on in the field that has the keys. */
  leavesField?: boolean;
  useStrictDismiss?: boolean;
  /** Wraps the content in the standard header, body and footer. */
  useDialogTemplate?: boolean;
  title?: string;
  showHeader?: boolean;
  showCloseButton?: boolean;
  showFooter?: boolean;
  cancelButtonText?: string;
  okButtonText?: string;
}

export interface ModalResult<Value = unknown> {
  result: Value;
  isDismiss: boolean;
}

interface ModalCallbacks {
  opening: Delegate<[]>;
  opened: Delegate<[]>;
  /** Any false refuses the close. */
  closing: Delegate<[]>;
  closed: Delegate<[result: unknown]>;
  dismissing: Delegate<[reason: unknown]>;
  /** The last defined answer is the result to use; true asks for a close, false for a dismissal. */
  safeClosing: Delegate<[isClose: boolean]>;
}

export interface ModalHandle<Value = unknown> {
  /** Rejects only when the dialog is dismissed with an error, or when its template can't be had. */
  readonly result: Promise<ModalResult<Value>>;
  readonly opened: Promise<void>;
  readonly callbacks: ModalCallbacks;
  close(result?: Value): Promise<void>;
  dismiss(reason?: unknown): Promise<void>;
  isVisible(): boolean;
  isBound(): boolean;
  updateIfBound(model?: object, options?: unknown): void;
}

/** Opens modal dialogs; tools reach it through `openCustomDialog` of `dialogsHelper`. */
interface ModalsProvider {
  open<Value = unknown>(settings: ModalSettings): ModalHandle<Value>;
  isDismissResult(value: unknown): boolean;
  makeCloseResult<Value>(result: Value): ModalResult<Value>;
  makeDismissResult<Reason>(reason: Reason): ModalResult<Reason>;
}

declare module '../../core/services' {
  interface ServiceMap {
    modalsProvider: ModalsProvider;
    /** The same service under the name that the root namespace uses. */
    Modals: ModalsProvider;
  }
}

const BOUND = 'ui-model-bound';
const FOCUS_DELAY = 50;
const FIRST_FOCUS = '.btn-auto-focus, .needs-autofocus, [data-autofocus="true"], [autofocus]';

function focusFirst(element: HTMLElement): void {
  const candidates = element.querySelectorAll<HTMLElement>(FIRST_FOCUS);
  [...candidates].find((candidate) => candidate.checkVisibility())?.focus();
}

const makeCloseResult = <Value>(result: Value): ModalResult<Value> => ({ result, isDismiss: false });
const makeDismissResult = <Reason>(reason: Reason): ModalResult<Reason> => ({ result: reason, isDismiss: true });

interface ModalModel {
  $close(result?: unknown): void;
  $dismiss(reason?: unknown): void;
}

let openedModals = 0;

class Modal implements ModalHandle {
  readonly opened: Promise<void>;
  readonly result: Promise<ModalResult>;
  readonly callbacks: ModalCallbacks = {
    opening: new Delegate(),
    opened: new Delegate(),
    closing: new Delegate((answer, next) => (answer === false ? false : next)),
    closed: new Delegate(),
    dismissing: new Delegate(),
    safeClosing: new Delegate(),
  };
  readonly #settings: ModalSettings;
  readonly #id: string;
  #element: HTMLElement | undefined;
  #window: ModalWindow | undefined;
  #view: BoundView | undefined;
  #visible = false;
  #settled = false;
  #announceOpened: () => void = () => {};
  #resolve: (result: ModalResult) => void = () => {};
  #reject: (error: unknown) => void = () => {};

  constructor(settings: ModalSettings, content: Promise<string>) {
    this.#settings = settings;
    this.#id = settings.modalId ?? `app_modal_${openedModals}`;
    this.opened = new Promise((resolve) => {
      this.#announceOpened = resolve;
    });
    this.result = new Promise((resolve, reject) => {
      this.#resolve = resolve;
      this.#reject = reject;
    });
    if (!settings.useStrictDismiss) this.result.catch(() => {});
    content.then(
      (markup) => {
        if (!this.#settled) this.#attach(markup);
      },
      (error) => this.#fail(error),
    );
  }

  isVisible(): boolean {
    return this.#visible;
  }

  isBound(): boolean {
    return this.#view !== undefined;
  }

  updateIfBound(model?: object): void {
    this.#view?.update(model);
  }

  async close(result?: unknown): Promise<void> {
    await this.#end(this.callbacks.closed, result, () => this.#resolve(makeCloseResult(result)));
  }

  async dismiss(reason?: unknown): Promise<void> {
    await this.#end(this.callbacks.dismissing, reason, () => {
      if (reason instanceof Error) this.#reject(reason);
      else this.#resolve(makeDismissResult(reason));
    });
  }

  async #end(announcement: Delegate<[unknown]>, value: unknown, settle: () => void): Promise<void> {
    if (this.callbacks.closing.call(undefined) === false) throw undefined;
    announcement.call(undefined, value);
    this.#destroy();
    this.#settle(settle);
  }

  #settle(settle: () => void): void {
    if (this.#settled) return;
    this.#settled = true;
    settle();
  }

  #fail(error: unknown): void {
    if (this.#settled) return;
    const { localizationService, notificationsManager } = Services;
    notificationsManager.error(localizationService.tryResolveString('messages/dialogs/notLoaded'));
    this.#settle(() => this.#reject(error));
  }

  #attach(markup: string): void {
    const element = makeModalElement(this.#id, markup, this.#settings);
    this.#element = element;
    document.body.append(element);
    const { model, backdrop, keyboard, leavesField } = this.#settings;
    if (model) this.#addActions(model);
    this.#window = new ModalWindow(element, {
      keyboard,
      leavesField,
      showing: () => this.#onShowing(element),
      shown: () => this.#onShown(element),
      dismissed: () => {
        this.#destroy();
        this.#settle(() => this.#resolve(makeDismissResult(undefined)));
      },
    });
    element.addEventListener('click', (event) => {
      event.stopPropagation();
      if (event.target === element && backdrop === true && !this.#settings.mandatory) this.#tryDismiss(false);
    });
    this.#window.show();
    // A quick Enter answers too.
    focusFirst(element);
  }

  #addActions(model: object): void {
    const actions: ModalModel = {
      $close: (result) => void this.close(result).catch(() => {}),
      $dismiss: (reason) => {
        if (!this.#settings.mandatory) this.#tryDismiss(reason);
      },
    };
    Object.assign(model, actions);
  }

  /** A refusal leaves the dialog as it is; who asked by a click expects no more. */
  #tryDismiss(reason: unknown): void {
    this.dismiss(reason).catch(() => {});
  }

  #onShowing(element: HTMLElement): void {
    const { model } = this.#settings;
    const content = element.querySelector('.modal-content');
    if (model && content) {
      this.#view = Services.templatesManager.bindMarkup(content, model);
      content.classList.add(BOUND);
    }
    // A dialog with a head of its own is called by it, too.
    const title = element.querySelector('.modal-title');
    if (title) title.id ||= element.getAttribute('aria-labelledby') ?? '';
    this.#visible = true;
    this.callbacks.opening.call(undefined);
  }

  #onShown(element: HTMLElement): void {
    this.#installActions(element);
    this.callbacks.opened.call(undefined);
    this.#announceOpened();
    setTimeout(() => {
      if (document.activeElement === element || !element.contains(document.activeElement)) focusFirst(element);
    }, FOCUS_DELAY);
  }

  #installActions(element: HTMLElement): void {
    element.addEventListener(
      'click',
      (event) => {
        const target = event.target instanceof Element ? event.target : undefined;
        const action = target?.closest<HTMLElement>('.close, [data-modal-action]');
        if (!action || !element.contains(action)) return;
        event.preventDefault();
        event.stopPropagation();
        const { modalAction, result, reason } = action.dataset;
        void this.#endSafely(modalAction !== 'dismiss', modalAction === 'dismiss' ? reason : result);
      },
      true,
    );
  }

  /** Asks first; a failure of whoever is asked leaves the dialog open. */
  async #endSafely(isClose: boolean, given: unknown): Promise<void> {
    try {
      const answer = await promisifyResult(this.callbacks.safeClosing.call(undefined, isClose));
      const value = answer ?? given;
      await (isClose ? this.close(value) : this.dismiss(value));
    } catch {
      // Refused: the dialog stays.
    }
  }

  #destroy(): void {
    this.#window?.hide();
    this.#visible = false;
    this.#view?.unbind();
    this.#view = undefined;
    this.#element?.remove();
  }
}

function open(given: ModalSettings): ModalHandle {
  const settings: ModalSettings = {
    ...given,
    modalContent: given.modalContent ?? given.template,
    modalContentUrl: given.modalContentUrl ?? given.templateUrl,
    backdrop: 'backdrop' in given ? given.backdrop : true,
  };
  const { modalContent, modalContentUrl } = settings;
  if (!modalContent && !modalContentUrl) throw new Error('No content was supplied for the modal');
  openedModals++;
  const content = modalContent ? Promise.resolve(modalContent) : Services.templatesManager.get(modalContentUrl ?? '');
  return new Modal(settings, content);
}

Services.addFactory('modalsProvider', () => {
  const modals: ModalsProvider = {
    open: open as ModalsProvider['open'],
    isDismissResult: (value) => (value as ModalResult | undefined)?.isDismiss === true,
    makeCloseResult,
    makeDismissResult,
  };
  return modals;
});
publishService('Modals', Services.modalsProvider);
