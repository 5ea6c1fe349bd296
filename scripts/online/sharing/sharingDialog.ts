import { openOutside, toOutsideAddress } from '../../core/desktop';
import { Services } from '../../core/services';
import { isOnThisComputer } from '../../core/siteAddress';
import { text, warn } from '../../core/texts';
import { longWork } from '../../tools/longWork';
import { dismissQuietly } from '../../ui/dialogs/customDialog';
import { mayOpenWindow } from '../../ui/dialogs/mayOpenWindow';

/** What the user types about the item, and the link once there is one. */
interface SharingModel {
  name: string;
  description: string;
  tags: string;
  /** A data URL. */
  image: string;
  url: string;
  hasUrl: boolean;
  closePopup(): void;
  copy(): Promise<void>;
  share(event: Event): Promise<void>;
}

interface Sharing<Extra extends object> {
  template: string;
  /** What the dialog begins with. */
  given: Pick<SharingModel, 'name' | 'description'> & Partial<SharingModel> & Extra;
  picture: Promise<string>;
  progressText: string;
  /** Answers the address of the item's page. */
  publish(model: SharingModel & Extra, tags: string[]): Promise<string>;
  /** Takes back what `publish` had published when it failed. */
  withdraw(): Promise<unknown>;
}

function readTags(typed: string): string[] {
  const tags = typed.split(',').map((tag) =>
    tag
      .toLowerCase()
      .replace(/[^a-z0-9 ]/g, '')
      .replace(/\s{2,}/g, ' ')
      .trim(),
  );
  return [...new Set(tags)].filter(Boolean);
}

/** False when the link could not be put on the clipboard; the user has been told. */
async function copyLink(url: string): Promise<boolean> {
  try {
    await (globalThis.desktopBridge?.copy_to_clipboard(url) ?? navigator.clipboard.writeText(url));
    Services.notificationsManager.info(text('messages/linkCopied'));
    return true;
  } catch (error) {
    globalThis.reportAppError(error);
    warn('messages/cannotCopyUrl');
    return false;
  }
}

/** Asks what to say about an item, publishes it, and hands the user its link. */
export function openSharingDialog<Extra extends object>(sharing: Sharing<Extra>): void {
  const { given, picture, progressText, publish, withdraw } = sharing;
  const model: SharingModel & Extra & { isLocal: boolean } = {
    tags: '',
    image: '',
    url: '',
    hasUrl: false,
    isLocal: isOnThisComputer(toOutsideAddress(Services.referencesManager.resolvePrefixedUrl('~website/'))),
    ...given,
    closePopup: () => dismissQuietly(dialog, false),
    copy: async () => void (await copyLink(model.url)),
    async share(event) {
      event.preventDefault();
      const run = async () => {
        // The item's page shows it.
        model.image = await picture;
        return toOutsideAddress(await publish(model, readTags(model.tags)));
      };
      const work = { text: progressText, cancellable: false, failureText: 'messages/sharingError' };
      const url = await longWork({ ...work, run, restore: withdraw }).catch(() => undefined);
      if (!url) return;
      Object.assign(model, { url, hasUrl: true });
      // Closed without a copy, the link would be lost.
      if (await copyLink(url)) model.closePopup();
      const mayOpen =
        globalThis.desktopBridge || (await mayOpenWindow(text('sharing/published'), text('sharing/openPage')));
      if (mayOpen) openOutside(url);
    },
  };
  const dialog = Services.dialogsHelper.openCustomDialog({
    modalId: 'object-sharing-modal',
    backdrop: false,
    keyboard: false,
    templateUrl: `~currentDeployment/modules/tutorials/templates/${sharing.template}`,
    model,
  });
  picture.then(
    (image) => Object.assign(model, { image }),
    () => {},
  );
}
