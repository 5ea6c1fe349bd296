import { delay } from '../../core/delay';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import { dismissQuietly, isTutorialPlaying, openCustomDialog } from './customDialog';
import { checkImageFile, chooseImageFile, readPicture } from './imageFiles';

const TUTORIAL_REPORT_DELAY = 500;
const SUBSCRIBER = 'dialogs/tutorialItem';

interface TutorialItem {
  panelTitle?: string;
  buttonText: string;
  buttonId: string;
  load(close: () => void): Promise<void>;
  closed?(): void;
}

/** The dialog in which a playing tutorial hands over what the user would have chosen. */
function openTutorialItemDialog({ panelTitle = '', buttonText, buttonId, load, closed }: TutorialItem): void {
  let isLoading = false;
  const close = () => dismissQuietly(modal, false);
  const closeByUser = () => {
    if (isTutorialPlaying()) return;
    close();
    closed?.();
  };
  const modal = openCustomDialog({
    modalId: 'load-image-modal',
    backdrop: false,
    keyboard: false,
    templateUrl: 'ui/dialogs/load-tutorial-item-dialog.html',
    model: {
      panelTitle,
      buttonText,
      buttonId,
      closePopup: closeByUser,
      async load() {
        if (isLoading || !Services.tutorialModeService.isButtonPressAvailable(buttonId)) return;
        isLoading = true;
        await load(close).catch((error: unknown) => {
          isLoading = false;
          globalThis.reportAppWarning(error);
          Services.notificationsManager.error(text('messages/tutorials/fileNotLoaded'));
        });
      },
    },
    keys: { esc: closeByUser },
  });
  const { TutorialPlayingStatusChanged } = Services.eventManagerService.Tutorial;
  const stopFollowing = () => TutorialPlayingStatusChanged.unsubscribe(SUBSCRIBER, closeByUser);
  TutorialPlayingStatusChanged.subscribe(SUBSCRIBER, closeByUser);
  modal.result.then(stopFollowing, stopFollowing);
}

interface LoadedImage {
  name: string;
  src: string;
}

function loadTutorialImage(panelTitle?: string): Promise<LoadedImage> {
  return new Promise((resolve) => {
    const buttonId = 'loadImageUrlLoadButton';
    openTutorialItemDialog({
      panelTitle,
      buttonText: 'Load Image From Tutorial',
      buttonId,
      async load(close) {
        const image = await Services.tutorialModeService.getTutorialImageData();
        close();
        resolve(image);
        await delay(TUTORIAL_REPORT_DELAY);
        Services.tutorialModeService.validateButtonPress(buttonId);
      },
    });
  });
}

/** Stays open for ever when the user chooses nothing, or a file that is no picture. */
export async function openLoadImageDialog(
  { panelTitle }: { panelTitle?: string } = {},
  limitSize = false,
): Promise<LoadedImage> {
  if (isTutorialPlaying()) return loadTutorialImage(panelTitle);
  const file = await chooseImageFile();
  if (!file || !checkImageFile(file, limitSize)) return new Promise(() => {});
  return { name: file.name, src: await readPicture(file) };
}

export function openLoadObjectsDialog({ panelTitle }: { panelTitle?: string } = {}): Promise<false> {
  return new Promise((resolve) => {
    const buttonId = 'loadObjectUrlLoadButton';
    openTutorialItemDialog({
      panelTitle,
      buttonText: 'Load Object From Tutorial',
      buttonId,
      closed: () => resolve(false),
      async load(close) {
        const operation = Services.blockingService.blockForLongOperation('Loading objects', false);
        try {
          await Services.tutorialModeService.loadTutorialObjects();
          Services.tutorialModeService.validateButtonPress(buttonId);
        } finally {
          operation.markAsCompleted();
          close();
        }
      },
    });
  });
}
