import type { Delegate } from '../core/delegate';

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

export interface ModalCallbacks {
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
export interface ModalsProvider {
  open<Value = unknown>(settings: ModalSettings): ModalHandle<Value>;
  isDismissResult(value: unknown): boolean;
  makeCloseResult<Value>(result: Value): ModalResult<Value>;
  makeDismissResult<Reason>(reason: Reason): ModalResult<Reason>;
}

declare module '../core/services' {
  interface ServiceMap {
    modalsProvider: ModalsProvider;
    /** The same service under the name that the root namespace uses. */
    Modals: ModalsProvider;
  }
}
