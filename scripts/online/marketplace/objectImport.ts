/*
 * Brings STL files of the marketplace into the scene, either from a given list of entries or from
 * a model's record. Both ways are held back during a tutorial, run in turn, and ask whether
 * objects may be brought in. They then meet in one long piece of work that finds the files,
 * downloads and reads them, places the meshes and records one undo step. For a model, the record
 * is completed beforehand if needed, and a notice about its licence follows a successful import.
 */
import type { Mesh, SceneObject } from '../../../kernel/geometry/contracts';
import { Services } from '../../core/services';
import { text, warn } from '../../core/texts';
import { inTurn } from '../../core/turns';
import { readStlFile, toKernelMesh } from '../../exchange/importedObjects';
import { fitGrid, placeObjects } from '../../exchange/importPlacement';
import { mayBringInObjects } from '../../selection/selectionQuestions';
import { type LongWork, longWork, type WorkProgress } from '../../tools/longWork';
import { isTutorialAtWork } from '../../tools/tutorialGate';
import { addAndSelect } from '../addMeshes';
import {
  getObjectDownloadUrl,
  type MarketplaceFileEntry,
  type MarketplaceObject,
  type UserLicense,
  updateObjectsLicenseInfo,
} from './marketplaceRecords';
import type { MarketplaceSession } from './marketplaceSession';

const TIME_TO_READ_LICENCE = 10_000;

/** By way of our own services: the marketplace lets no foreign page read its files. */
async function downloadFile(session: MarketplaceSession, { downloadUrl }: MarketplaceFileEntry): Promise<Blob> {
  // Asked for each file, so a token that expires during a long import is renewed before the next
  // download.
  const { access_token } = await session.ensureAccessToken();
  const request = {
    url: Services.referencesManager.resolvePrefixedUrl('~api/getStlFileFromMmf'),
    method: 'POST',
    headers: { 'Content-Type': 'application/json; charset=utf-8', Accept: 'application/octet-stream' },
    body: JSON.stringify({ url: downloadUrl, authToken: access_token }),
    withCredentials: true,
  };
  // Two sign-ins are at work: this one is the editor's, for its own service, while the
  // marketplace's token travels in the body.
  const options = { auth: Services.authClient, isDownload: true, useRetry: true };
  return (await Services.HttpService.makeAjaxRequest(request, options)) as Blob;
}

async function readMesh(session: MarketplaceSession, entry: MarketplaceFileEntry): Promise<Mesh> {
  const source = await readStlFile(new File([await downloadFile(session, entry)], 'file.stl'));
  // The editor numbers it, as all meshes without a name of their own.
  source.name = '';
  const mesh = await toKernelMesh(source);
  await Services.sceneService.handleMaterialImporting(mesh);
  return mesh;
}

/** A file that can't be had is told and left out. */
async function readMeshes(
  session: MarketplaceSession,
  entries: readonly MarketplaceFileEntry[],
  progress: WorkProgress,
): Promise<Mesh[]> {
  const meshes: Mesh[] = [];
  for (const entry of entries) {
    // Stands outside the try, so that cancelling ends the loop and isn't reported as an unreadable
    // file. It is checked between files; a download under way is finished first.
    if (progress.aborting) throw false;
    try {
      meshes.push(await readMesh(session, entry));
    } catch (error) {
      globalThis.reportAppWarning(`"${entry.name}" of the marketplace could not be read.`, error);
      Services.notificationsManager.error(text('marketplace/fileNotAvailable'), undefined, true);
    }
  }
  // May be shorter than the entries: of three files with one failure, two meshes remain.
  return meshes;
}

type ImportTexts = Pick<LongWork<unknown>, 'text' | 'completionText' | 'failureText'>;

/** Brings the files in as one group, which one undo step takes away again. */
function bringIn(
  session: MarketplaceSession,
  findFiles: () => Promise<MarketplaceFileEntry[]>,
  texts: ImportTexts,
): Promise<void> {
  // Shared by the run and the restoring: what addAndSelect was given to fill is what gets deleted
  // again.
  const added: SceneObject[] = [];
  return longWork({
    ...texts,
    async run(progress) {
      // The files are looked up inside the work, so a failed lookup ends it like any other
      // failure.
      const meshes = await readMeshes(session, await findFiles(), progress);
      // Thrown before the undo step begins, so an import without a single mesh leaves no step
      // behind.
      if (meshes.length === 0) throw new Error(text('marketplace/importFailed'));
      // Must come before addAndSelect, which changes the selection that is captured here.
      const step = Services.undoRedoLogService.beginActionForUndo('import_MMF').captureCurrentSelection();
      const extent = await placeObjects(meshes, []);
      await addAndSelect(meshes, added, progress);
      fitGrid(extent, step);
      step.objectsAdded(added, true).operationCompleted();
    },
    restore: () => Services.threejsService.deleteObjects([...added], false),
  });
}

/** A tutorial can't tell its learners to load what its author has at the marketplace. */
async function outsideOfTutorials(bringInAll: () => Promise<void>): Promise<void> {
  // The promise fulfils in this case too, so callers can't tell from it that nothing was imported.
  if (isTutorialAtWork()) warn('messages/tutorials/importBlockedByTutorial');
  else await inTurn(bringInAll);
}

/**
 * A failure reaches the caller here, unlike in loadObject, which keeps a failed import to itself.
 */
export const importObjects = (session: MarketplaceSession, entries: readonly MarketplaceFileEntry[]): Promise<void> =>
  outsideOfTutorials(async () => {
    if (!(await mayBringInObjects())) return;
    await bringIn(session, async () => [...entries], {
      text: 'marketplace/importing',
      completionText: 'marketplace/imported',
      failureText: 'marketplace/importFailed',
    });
  });

/**
 * Commercial use decides first, whatever Remix says. With Remix alone the notice is
 * "notCommercial", and an empty licence gives "askAndNotCommercial".
 */
function chooseLicenceNotice({ CommercialUse, Remix }: UserLicense): string {
  if (CommercialUse) return text('marketplace/notices/askToReshare');
  return text(Remix ? 'marketplace/notices/notCommercial' : 'marketplace/notices/askAndNotCommercial');
}

/** Search answers may leave the files out. */
async function completeRecord(
  object: MarketplaceObject,
  fetchObject: (id: unknown) => Promise<MarketplaceObject>,
): Promise<MarketplaceObject> {
  // Only STL entries count as files, so a record that lists nothing but other formats is fetched
  // again as well.
  const whole = getObjectDownloadUrl(object).length > 0 ? object : await fetchObject(object['id']);
  // Records from a list may have their licence worked out already; a freshly fetched one doesn't.
  if (!whole.userLicense) updateObjectsLicenseInfo([whole]);
  return whole;
}

async function bringInObject(
  session: MarketplaceSession,
  object: MarketplaceObject,
  fetchObject: (id: unknown) => Promise<MarketplaceObject>,
): Promise<void> {
  if (!(await mayBringInObjects())) return;
  // Filled by findFiles while the work runs and read after it has ended, because the complete
  // record is known only inside.
  let licence: UserLicense = {};
  const findFiles = async () => {
    // The user gets a general text, and the real error stays attached as the cause.
    const whole = await completeRecord(object, fetchObject).catch((error) => {
      throw new Error(text('marketplace/failed'), { cause: error });
    });
    licence = whole.userLicense ?? {};
    const files = getObjectDownloadUrl(whole);
    if (files.length === 0) throw new Error(text('marketplace/noFiles'));
    return files;
  };
  try {
    await bringIn(session, findFiles, { text: 'marketplace/loadingObject', failureText: 'marketplace/reason' });
    // Reached only when the import succeeded; a failure or a cancellation skips the notice.
    Services.notificationsManager.warning(chooseLicenceNotice(licence), TIME_TO_READ_LICENCE);
  } catch {
    // The user has been told, or has cancelled.
  }
}

/** Brings a model of the marketplace into the scene, and says what its licence allows. */
export const loadObject = (...request: Parameters<typeof bringInObject>): Promise<void> =>
  outsideOfTutorials(() => bringInObject(...request));
