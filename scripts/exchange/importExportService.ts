import { nextTurn } from '../../kernel/base/slices';
import { LOAD_OBJECTS_BUTTON } from '../../kernel/tutorial/embeddedFiles';
import { CONVERTIBLE_ENDINGS } from '../../libs/assimp/formats';
import { Services } from '../core/services';
import { reasonOf, text } from '../core/texts';
import { changeScene, inTurn, leaveOutWaiting } from '../core/turns';
import { mayBringInObjects } from '../selection/selectionQuestions';
import { chooseAndExport, exportSelected } from './exportRun';
import { type ImportBatch, runBatch } from './importBatch';

/** Brings local files into the project and writes objects to files. */
interface ImportExportService {
  /** Without files the user picks them. Resolves at once; the files are taken from the list before that. */
  import(approach?: unknown, files?: FileList | readonly File[] | null): Promise<void>;
  /** The selected objects in that format; without one, a dialog asks for objects and format. */
  export(approach?: unknown, formatId?: string): void;
  isImportHighlightedByTutorial(): boolean;
}

declare module '../core/services' {
  interface ServiceMap {
    importExportService: ImportExportService;
  }
}

const CANCEL_CHECK = 100;
const IMPORT_BUTTON = 'importObject';

/** The latest batch, which may still record what it added when its dialog is long closed. */
let running: Promise<void> = Promise.resolve();

/** Settles when the work does, or soon after the user cancels. */
function waitOrCancel(work: Promise<void>, { progress }: ImportBatch, tellCancel: () => void): Promise<void> {
  return new Promise((resolve, reject) => {
    const watcher = setInterval(() => {
      if (!progress.aborting) return;
      clearInterval(watcher);
      Services.assimpService.terminate();
      tellCancel();
      resolve();
    }, CANCEL_CHECK);
    work.finally(() => clearInterval(watcher)).then(resolve, reject);
  });
}

async function bringInFiles(approach: unknown, files: readonly File[], isPicked: boolean): Promise<void> {
  const { blockingService, tutorialRecordService } = Services;
  const cancellable = !tutorialRecordService.getTutorialRecordingStatus();
  const progress = blockingService.blockForLongOperation(text('import/starting'), cancellable);
  let tellCancel = () => {};
  const canceled = new Promise<void>((resolve) => {
    tellCancel = resolve;
  });
  const batch: ImportBatch = {
    converted: [],
    finished: new Set(),
    stored: [],
    progress,
    approach,
    canceled,
    hasFailures: false,
  };
  const before = running;
  const work = before.then(() => runBatch(batch, files));
  running = work.catch(() => {});
  try {
    await nextTurn();
    await waitOrCancel(work, batch, tellCancel);
    await nextTurn();
    const isEmpty = batch.converted.length + batch.stored.length === 0;
    if (progress.aborting) progress.markAsCanceled(text('import/canceled'));
    else if (isEmpty && (isPicked || batch.hasFailures)) progress.markAsCanceled(text('import/nothing'));
    else progress.markAsCompleted(text('import/completed'));
    if (progress.aborting || isEmpty) leaveOutWaiting();
  } catch (error) {
    globalThis.reportAppError('Import failed', error);
    progress.markAsCanceled(reasonOf(error));
    leaveOutWaiting();
  }
}

const importFiles: typeof bringInFiles = async (...request) =>
  inTurn(async () => {
    if (await mayBringInObjects()) await changeScene(() => bringInFiles(...request));
  });

function pickFiles(approach: unknown): void {
  const picker = document.createElement('input');
  picker.type = 'file';
  picker.multiple = true;
  picker.hidden = true;
  const endings = CONVERTIBLE_ENDINGS.map((ending) => (ending === '.mesh.xml' ? '.xml' : ending));
  picker.accept = ['.corvane', '.svg', ...endings].join(',');
  picker.addEventListener('change', () => {
    const files = [...(picker.files ?? [])];
    picker.value = '';
    if (files.length > 0) void importFiles(approach, files, true);
  });
  document.body.append(picker);
  picker.click();
}

/** After a failed load the learner needs the dialog once more. */
const isImportAsked = () =>
  [IMPORT_BUTTON, LOAD_OBJECTS_BUTTON].some(Services.tutorialModeService.isButtonPressAvailable);

function startImport(approach: unknown, files: readonly File[] | undefined): void {
  const { tutorialModeService, notificationsManager, dialogsHelper } = Services;
  const isTutorial = tutorialModeService.isTutorialMode();
  if (isTutorial && files) {
    notificationsManager.warning(text('messages/tutorials/importBlockedByTutorial'));
  } else if (isTutorial && !isImportAsked()) {
    const action = text('import/action');
    notificationsManager.warning(text('messages/tutorials/actionBlockedByTutorial', { action }));
  } else if (files) void importFiles(approach, files, false);
  else if (isTutorial) {
    tutorialModeService.validateButtonPress(IMPORT_BUTTON);
    void dialogsHelper.openLoadObjectsDialog({ panelTitle: text('import/selectObject') });
  } else pickFiles(approach);
}

const importExportService: ImportExportService = {
  import(approach, files) {
    // The list of a drop is emptied as soon as the promise resolves.
    startImport(approach, files ? [...files] : undefined);
    return Promise.resolve();
  },
  export(approach, formatId) {
    if (formatId) void exportSelected(formatId);
    else void chooseAndExport();
    Services.usageMonitor.appFeatureUsed('export', true, typeof approach === 'string' ? approach : undefined);
  },
  isImportHighlightedByTutorial: isImportAsked,
};

Services.addFactory('importExportService', () => importExportService);
