import type { SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import type { UndoRedoOperation } from '../history/undoRedoOperation';
import type { CopyRecord } from '../scene/objectCopying';
import { longWork } from '../tools/longWork';
import { pressButton, type TutorialButton } from './tutorialButton';

/** Copies of small objects are there before a dialog could be read. */
const QUIET_TIME = 400;

/** Copies what is selected; the copies lie on their originals and become the selection. */
export interface CopyService {
  /** The source names where the command came from. */
  copySelected(source?: string): Promise<void>;
  copyObjects(source?: string): Promise<void>;
}

declare module '../core/services' {
  interface ServiceMap {
    copyService: CopyService;
  }
}

const COPY: TutorialButton = {
  id: 'copySelected',
  name: 'Copy',
  action: 'Copy',
  purpose: 'copy selected objects',
  hotKeyId: 'copy',
  category: 'copyObjects',
};

function listOriginals(): SceneObject[] {
  const { tutorialModeService, tutorialRecordService, tutorialService, threejsService } = Services;
  const isTutorial = tutorialModeService.isTutorialMode() || tutorialRecordService.getTutorialRecordingStatus();
  return [
    ...(isTutorial ? tutorialService.getSortedForTutorialSelectedObjects() : threejsService.getSelectedObjects()),
  ];
}

/** One by one: after a failure nothing is on its way into the scene any more. */
async function duplicate(originals: readonly SceneObject[], operation: UndoRedoOperation): Promise<CopyRecord[]> {
  const { threejsService } = Services;
  const known = new Set(threejsService.getAllRealObjectUUIDs());
  const records: CopyRecord[] = [];
  return longWork({
    text: 'messages/copying',
    quietTime: QUIET_TIME,
    failureText: 'messages/copyingFailed',
    async run(progress) {
      for (const original of originals) {
        if (progress.aborting) break;
        records.push(...(await threejsService.duplicateObjects(original, null, 1, false, false, operation)));
      }
      return records;
    },
    restore() {
      threejsService.deleteObjects(threejsService.getAllRealObjects(({ uuid }) => !known.has(uuid)));
    },
  });
}

function selectCopies(copies: readonly CopyRecord[]): void {
  const { threejsService } = Services;
  threejsService.deselectAllObjects(true);
  threejsService.selectObjects(copies.map(({ uuid }) => uuid));
}

const service: CopyService = {
  async copySelected(source) {
    await pressButton(COPY, () => service.copyObjects(source));
  },
  async copyObjects(source) {
    const { threejsService, undoRedoLogService, localizationService, notificationsManager } = Services;
    const originals = listOriginals();
    if (originals.length === 0) return;
    const operation = undoRedoLogService.beginActionForUndo('copy').captureCurrentSelection();
    const copies = await duplicate(originals, operation).catch(() => undefined);
    if (!copies || copies.length === 0) return;
    selectCopies(copies);
    threejsService.enlargeWorkspaceIfObjectsTooHuge('copy', operation, threejsService.getAllRealObjects());
    Services.mainService.updateHolder();
    operation.operationCompleted();
    Services.eventManagerService.refreshSceneGraph();
    notificationsManager.success(localizationService.tryResolveString('messages/copied/objects'));
    Services.usageMonitor.appFeatureUsedWithResult('copy.objects', true, copies, source);
  },
};

Services.addFactory('copyService', () => service);
