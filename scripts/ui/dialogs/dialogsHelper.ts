import type { NotificationName } from '../../core/notificationsManager';
import { Services } from '../../core/services';
import type { ModalKeyMap } from '../keys/hotKeysService';
import { confirmAction, makeChoice } from './choiceDialog';
import { type CustomDialogSettings, openCustomDialog } from './customDialog';
import { askToDiscardChanges } from './discardDialog';
import { openCustomEnvironmentMapsDialog } from './environmentDialog';
import { LongOperationState } from './longOperationState';
import {
  confirmOperationOverObjects,
  confirmOperationOverSelectedObjects,
  makeChoiceAboutObjects,
  selectObjectsForAction,
} from './objectsDialog';
import { convertImageToSVGDialog } from './svgDialog';
import { openSaveTextureImageDialog } from './textureImageDialog';
import { openLoadImageDialog, openLoadObjectsDialog } from './tutorialItemDialogs';
import './modalsProvider';
import { publishService } from '../publishService';
import type { ModalHandle } from './modalsProvider';
import { getApplicationStartupOperation, showProgressDialog } from './progressDialog';

export type NoteType = 'info' | 'information' | 'warn' | 'warning' | 'err' | 'error';

export interface ProgressDialogOptions {
  showAppLogo?: boolean;
  showProgressRing?: boolean;
  showTimeLeft?: boolean;
  modalSize?: string;
  modalId?: string;
  /** The user types on in the field that has the keys. */
  leavesField?: boolean;
}

export interface Choice<Value = unknown> {
  /** The choice's position when absent. */
  value?: Value;
  text?: string;
  isDefaultOption?: boolean;
  isDefaultChoice?: boolean;
  isDefault?: boolean;
  tooltip?: string;
  tutorialButtonId?: string;
}

export interface ChoiceOptions<Value = unknown> {
  message?: string;
  title?: string;
  choices: readonly Choice<Value>[];
  showDefaultCancel?: boolean;
  cancelText?: string;
  defaultCancelText?: string;
  cancelTooltip?: string;
  useConfirmationButtons?: boolean;
  buttonSizeClass?: string;
  buttonSizeStyle?: string;
  dialogSizeClass?: string;
  modalSize?: string;
  type?: string;
  /** Names the question, so that its answer can be remembered as long as the page lives. */
  choiceId?: string;
  rememberChoiceText?: string;
  notifications?: readonly { text: string; type?: NoteType }[];
  flags?: readonly { name: string; text: string; isChecked?: boolean }[];
  flagsConsumer?(flags: Record<string, boolean>): void;
  skipInTutorialMode?: boolean;
  tutorialModeDefaultValue?: Value;
  blockButtonsForTutorial?: boolean;
  keysMapFactory?(handle: ModalHandle): ModalKeyMap;
  skipKeyboardLock?: boolean;
  /** Takes the question away when its answer no longer counts. */
  signal?: AbortSignal;
}

export interface DialogWarning {
  message?: string;
  visible?: boolean;
}

export interface ConfirmationOptions {
  message?: string;
  /** Without a message the question is made of the action, its target and its operands. */
  actionName?: string;
  target?: unknown;
  operands?: readonly unknown[];
  warnings?: readonly DialogWarning[];
  noText?: string;
  /** Takes the question away when its answer no longer counts. */
  signal?: AbortSignal;
}

/** An object as the objects dialogs list it. */
export interface ListedObject {
  uuid: string;
  name: string;
  image?: string | null;
  visible?: boolean;
  selected?: boolean;
  selectionTooltipText?: string;
}

export interface ObjectsDialogOptions {
  objects?: readonly ListedObject[];
  /** The object whose regions the operation touches. */
  regionOwner?: ListedObject;
  /** Shown as markup: escape every name that goes into it. */
  message?: string;
  warnings?: readonly DialogWarning[];
  title?: string;
  size?: string;
  isTutorialMode?: boolean;
  isTutorialRecording?: boolean;
  selectAllObjects?: boolean;
}

export interface FormatChoice {
  value: string;
  text: string;
  /** Has the focus; without one the list of formats has it. */
  isDefaultOption?: boolean;
}

export interface FormatDialogOptions extends ObjectsDialogOptions {
  choices?: readonly FormatChoice[];
  mainChoices?: readonly FormatChoice[];
  moreChoices?: readonly FormatChoice[];
  hideOptionsWhenProfileSelected?: boolean;
  showDefaultCancel?: boolean;
  defaultCancelText?: string;
  defaultCancelTooltip?: string;
  allowRememberChoice?: boolean;
  rememberChoiceText?: string;
  rememberChoice?: { isChecked: boolean };
  rememberChoiceClick?(isChecked: boolean): void;
}

export interface EnvironmentFaces {
  top: string;
  bottom: string;
  front: string;
  back: string;
  left: string;
  right: string;
}

/** The editor's standard dialogs. */
export interface DialogsHelper {
  notifyUserWithMessage(message: string, duration?: number | string, type?: string): void;
  warnUserWithMessage(message: string, duration?: number): void;
  showErrorMessage(message: string, duration?: number): void;
  /** The chosen value, or false when the dialog is dismissed. */
  makeChoice<Value = unknown>(options: ChoiceOptions<Value>): Promise<Value | false>;
  confirmAction(options: ConfirmationOptions): Promise<boolean>;
  confirmOperationOverObjects(options: ObjectsDialogOptions): Promise<boolean>;
  confirmOperationOverSelectedObjects(options: { message?: string; regionMode?: boolean }): Promise<boolean>;
  makeChoiceAboutObjects(options: FormatDialogOptions): Promise<{ format: string; objectsUuid: string[] } | unknown>;
  selectObjectsForAction(options: ObjectsDialogOptions): Promise<Record<string, boolean> | false>;
  openCustomDialog<Value = unknown>(settings: CustomDialogSettings): ModalHandle<Value>;
  askToDiscardChanges(): Promise<'discardChanges' | 'cancelChanges'>;
  openLoadImageDialog(options?: { panelTitle?: string }, limitSize?: boolean): Promise<{ name: string; src: string }>;
  openLoadObjectsDialog(options?: { panelTitle?: string }): Promise<false>;
  openCustomEnvironmentMapsDialog(): Promise<{ apply: false } | ({ apply: true } & EnvironmentFaces)>;
  openSaveTextureImageDialog(): Promise<void>;
  convertImageToSVGDialog(imageSource: string): Promise<string | false | undefined>;
  /** Opens the dialog and answers at once; the caller reports its progress to the state. */
  showProgressDialog(
    operationName?: string,
    cancellable?: boolean,
    totalItems?: number,
    processedCount?: number,
    options?: ProgressDialogOptions,
  ): LongOperationState;
  /** The one operation under which the application starts; it stays after its end. */
  getApplicationStartupOperation(): LongOperationState;
  readonly LongOperationState: typeof LongOperationState;
}

declare module '../../core/services' {
  interface ServiceMap {
    dialogsHelper: DialogsHelper;
    /** The same service under the name that the root namespace uses. */
    Dialogs: DialogsHelper;
  }
}

const NOTE_TIME = 1500;

function createDialogsHelper(): DialogsHelper {
  const notifications = Services.notificationsManager;
  return {
    notifyUserWithMessage(message, duration = NOTE_TIME, type) {
      const kind = typeof duration === 'string' ? duration : type;
      const time = typeof duration === 'number' ? duration : NOTE_TIME;
      notifications.showNotification(message, (kind as NotificationName | undefined) ?? 'info', time);
    },
    warnUserWithMessage: (message, duration) => notifications.warning(message, duration),
    showErrorMessage: (message, duration) => notifications.error(message, duration, true),
    makeChoice,
    confirmAction,
    confirmOperationOverObjects,
    confirmOperationOverSelectedObjects,
    makeChoiceAboutObjects,
    selectObjectsForAction,
    openCustomDialog,
    askToDiscardChanges,
    openLoadImageDialog,
    openLoadObjectsDialog,
    openCustomEnvironmentMapsDialog,
    openSaveTextureImageDialog,
    convertImageToSVGDialog,
    showProgressDialog,
    getApplicationStartupOperation,
    LongOperationState,
  };
}

Services.addFactory('dialogsHelper', createDialogsHelper);
publishService('Dialogs', Services.dialogsHelper);
