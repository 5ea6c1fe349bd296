/*
 * Lets the user describe an object and uploads it to the marketplace. There are two ways in, one
 * for the object selected in the scene and one for an item of the library; each gives
 * openUploadDialog a name, a picture and a function that makes the files. That function runs only
 * when the user saves, inside the long work, so a failed export is handled like a failed upload
 * and each new try exports again. The dialog's fields write to one shared object, from which the
 * request is built at that moment.
 */
import { MeshPhongMaterial } from 'three';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { extractFromVerticesAndFaces } from '../../../kernel/geometry/drawn/renderBuffers';
import { Mesh } from '../../../kernel/geometry/mesh';
import { toOutsideAddress } from '../../core/desktop';
import { Services } from '../../core/services';
import { text, warn } from '../../core/texts';
import type { SharedItem } from '../../projects/browsableList';
import { longWork } from '../../tools/longWork';
import { dismissQuietly } from '../../ui/dialogs/customDialog';
import type { MarketplaceUploadRequest } from './marketplaceApi';

/** What the user says of an object. */
interface UploadedObject {
  name: string;
  tags: string;
  tutorialLink: string;
  /** A data URL. */
  image: string;
  description: string;
}

/**
 * Taken from the service, so that the export of a library item has to match what the scene's
 * export gives.
 */
type UploadFiles = Awaited<ReturnType<typeof Services.threejsService.getSelectedObjectData>>;

const TAG_LINES = ['#corvane #print-with-corvane', '#corvane #sculp-with-corvane'];

function makeUploadRequest(
  { name, description, tutorialLink, tags }: UploadedObject,
  website: string,
  files: MarketplaceUploadRequest['files'] = [],
): MarketplaceUploadRequest {
  // An empty link stays an empty string and adds nothing to the description.
  const tutorial = tutorialLink && `<br/> Checkout how this object was made : ${tutorialLink}`;
  const tagLine = TAG_LINES[Math.floor(Math.random() * TAG_LINES.length)];
  // The tags are one text with commas. "cup,red" becomes "cup,red,corvane" here and "cup, red,
  // corvane" below; a text that has the word already, in capitals or not, gets no second one.
  const allTags = /corvane/i.test(tags) ? tags : `${tags},corvane`;
  return {
    name,
    description: `${description}${tutorial} <br/> Designed and uploaded with ${website} ${tagLine}`,
    tags: allTags.replaceAll(',', ', '),
    files,
  };
}

function readWebsiteName(): string {
  const website = toOutsideAddress(Services.referencesManager.resolvePrefixedUrl('~website/'));
  // The base makes a relative address work too. The host leaves out the protocol and the path.
  return new URL(website, location.href).host;
}

/** Asks what to say of an object and uploads it. */
function openUploadDialog(
  given: Pick<UploadedObject, 'name' | 'image'>,
  exportFiles: () => Promise<UploadFiles>,
  uploaded?: () => void,
) {
  const object: UploadedObject = { ...given, tags: '', tutorialLink: '', description: '' };
  // Names the dialog before it is declared, which works because it is called only after the dialog
  // has been opened.
  const close = () => void dialog.close().catch(globalThis.reportAppError);
  const run = async () => {
    try {
      const { binary, files } = await exportFiles();
      const request = makeUploadRequest(object, readWebsiteName(), files);
      await Services.myMiniFactoryService.uploadMyObjects(request, binary);
    } catch (error) {
      // Anything can be thrown, so a value that is no Error gets a fixed message and an empty
      // stack.
      const { message, stack = '' } = error instanceof Error ? error : { message: 'Unknown error on MMF export' };
      throw new Error(`Error on export to MMF ${message} ${stack}`, { cause: error });
    }
  };
  const dialog = Services.dialogsHelper.openCustomDialog({
    modalId: 'object-upload-modal',
    templateUrl: '~currentDeployment/modules/myMiniFactory/templates/upload-object-modal.html',
    backdrop: false,
    keyboard: false,
    model: {
      object,
      closePopup: () => dismissQuietly(dialog, false),
      async saveObject(event: Event) {
        event.preventDefault();
        // Blanks alone count as missing. Tags and the tutorial link may stay empty.
        if (!object.name.trim() || !object.description.trim()) {
          Services.notificationsManager.error(text('marketplace/upload/incomplete'), undefined, true);
          return;
        }
        const texts = {
          text: 'marketplace/upload/running',
          completionText: 'marketplace/upload/done',
          failureText: 'marketplace/upload/failed',
        };
        try {
          await longWork({ ...texts, cancellable: false, run });
        } catch {
          // The user has been told, and can try again with all that was typed.
          return;
        }
        // Reached only after an upload that succeeded; a failed one has returned above and leaves
        // the dialog open.
        uploaded?.();
        close();
      },
    },
  });
  return dialog;
}

function takePicture(object: SceneObject): string {
  let picture = '';
  // The picture is returned right after the call, so the callback has to run within it. With async
  // on, the empty string would be returned.
  const looks = { thumbnail: false, transparent: true, cameraReposition: true, async: false } as const;
  Services.objectSnapshotService.takeSnapShot(object, looks, (taken) => {
    picture = taken;
  });
  return picture;
}

export function openPopupForObject(uploaded: () => void): void {
  const { threejsService } = Services;
  const [object, ...others] = threejsService.getSelectedObjects();
  // No selection ends quietly, while more than one object brings a warning.
  if (!object) return;
  if (others.length > 0) {
    warn('messages/selectOnly1Object');
    return;
  }
  // The picture is taken now, but the files come from what is selected at the time of saving.
  openUploadDialog(
    { name: object.name, image: takePicture(object) },
    () => threejsService.getSelectedObjectData(),
    uploaded,
  );
}

async function exportItem(item: SharedItem): Promise<UploadFiles> {
  // Thrown during the save and not on opening, so the user sees the dialog first and then the
  // failure.
  if (!item.isMesh()) throw new Error(text('download/noInputMessage'));
  await extractFromVerticesAndFaces(item);
  const mesh = new Mesh(item, new MeshPhongMaterial());
  mesh.name = item.name ?? '';
  const { fakeUUID, filename, bytes, binaryString } = await Services.threejsService.generateSTLBinary(mesh, 0);
  // The data is keyed by the generated id, while the list of files carries the name and the bytes.
  return { binary: { [fakeUUID]: binaryString }, files: [{ filename, bytes }] };
}

/** Resolves when the dialog closes: false when the user has left it. */
export async function saveObjectFromLibrary(item: SharedItem): Promise<unknown> {
  const dialog = openUploadDialog({ name: item.name ?? '', image: item.image ?? '' }, () => exportItem(item));
  const { result, isDismiss } = await dialog.result;
  // A result that the dialog gives wins, even when it is false. Without one, a dismissed dialog
  // gives false and a closed one true.
  return result ?? !isDismiss;
}
