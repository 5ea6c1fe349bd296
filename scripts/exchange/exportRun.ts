import type { SceneObject } from '../../kernel/geometry/contracts';
import { storeText } from '../core/localStore';
import { Services } from '../core/services';
import { reasonOf, text, warn } from '../core/texts';
import { mayHandOutObjects } from '../selection/selectionQuestions';
import { isTutorialAtWork } from '../tools/tutorialGate';
import type { FormatChoice, ListedObject } from '../ui/dialogs/dialogsHelper';
import type { LongOperationState } from '../ui/dialogs/longOperationState';
import { type ExportFormat, FURTHER_FORMATS, findFormat, MAIN_FORMATS } from './exportFormats';
import { canWrite, type WrittenFiles, writeObjects } from './exportWriters';
import { saveFile } from './saveFile';

interface ExportRequest {
  format: string;
  objectsUuid: string[];
}

const DEFAULT_FORMAT = 'defaultFormatId';
/** Whoever downloads a picture once still wants a model the next time. */
const NEVER_REMEMBERED = ['png', 'svg'];
/** Social networks refuse larger files. */
const LARGEST_POST = 3_000_000;

function listCandidates(): SceneObject[] {
  const { threejsService, notificationsManager } = Services;
  const selected = threejsService.getSelectedObjects();
  const candidates = selected.length > 0 ? selected : threejsService.getAllRealObjects();
  if (candidates.length === 0) notificationsManager.warning(text('downloads/noContentForDownload'));
  return [...candidates];
}

const toListed = ({ uuid, name, visible }: SceneObject): ListedObject => ({
  uuid,
  name,
  visible,
  selectionTooltipText: text('scene/deSelectObject'),
});

const toEntry = ({ id, desc }: ExportFormat): FormatChoice => ({ value: id, text: desc });

/** Asks for objects and format, and exports them. */
export async function chooseAndExport(): Promise<void> {
  if (!(await mayHandOutObjects())) return;
  const candidates = listCandidates();
  const hasProfiles = candidates.some(({ geometry }) => !geometry.isMesh());
  const hasMeshes = candidates.some(({ geometry }) => geometry.isMesh());
  const preferred = hasProfiles ? 'corvane' : localStorage.getItem(DEFAULT_FORMAT);
  const isListed = ({ id }: ExportFormat) => id !== preferred && !NEVER_REMEMBERED.includes(id);
  const isFurtherButton = ({ id }: ExportFormat) =>
    id === preferred || id === 'png' || (id === 'svg' && hasProfiles && !hasMeshes);
  const toButton = ({ id, desc2 }: ExportFormat) => ({ value: id, text: desc2, isDefaultOption: id === preferred });
  const notes = [
    text('downloads/dialogMessage'),
    candidates.length > 1 && text('downloads/archiveNote'),
    hasProfiles && hasMeshes && text('downloads/sketchesNote'),
  ];
  let isRemembered = false;
  const request = (await Services.dialogsHelper.makeChoiceAboutObjects({
    objects: candidates.map(toListed),
    message: notes.filter(Boolean).join(' '),
    choices: [...FURTHER_FORMATS.filter(isFurtherButton), ...MAIN_FORMATS.filter(({ id }) => id === preferred)].map(
      toButton,
    ),
    mainChoices: MAIN_FORMATS.filter(isListed).map(toEntry),
    moreChoices: FURTHER_FORMATS.filter(isListed).map(toEntry),
    hideOptionsWhenProfileSelected: true,
    showDefaultCancel: true,
    allowRememberChoice: !hasProfiles,
    rememberChoiceText: text('downloads/makeDefault'),
    rememberChoiceClick: (isChecked) => {
      isRemembered = isChecked;
    },
  })) as ExportRequest | false | undefined;
  if (!request) return;
  if (candidates.length > 0 && request.objectsUuid.length === 0) warn('messages/select1ObjectOrMore');
  else await runExport(request, isRemembered);
}

export async function exportSelected(format: string): Promise<void> {
  if (!(await mayHandOutObjects())) return;
  const { threejsService } = Services;
  if (threejsService.getAllRealObjects().length === 0) listCandidates();
  await runExport({ format, objectsUuid: threejsService.getSelectedObjectUUIDs() }, false);
}

/** False when the user would rather not have so large a file. */
async function confirmSize(content: Blob): Promise<boolean> {
  if (content.size <= LARGEST_POST) return true;
  const answer = await Services.dialogsHelper.makeChoice({
    message: text('messages/objectOver3mb'),
    choices: [
      { value: 'yes', text: text('buttons/yes'), isDefaultOption: true },
      { value: 'no', text: text('buttons/no') },
    ],
    showDefaultCancel: false,
  });
  return answer === 'yes';
}

/** Answers whether the user took any. */
async function saveAll(format: ExportFormat, files: WrittenFiles): Promise<boolean> {
  const entries = format.id === 'glb2' ? [...files].slice(0, 1) : [...files];
  let isSaved = false;
  for (const [name, content] of entries) {
    if (format.id === 'glb2' && !(await confirmSize(content))) continue;
    if (await saveFile(content, name)) isSaved = true;
  }
  return isSaved;
}

async function write(format: ExportFormat, objects: readonly SceneObject[], progress: LongOperationState) {
  if (!canWrite(format, objects)) {
    progress.markAsCanceled(text('download/noInputMessage'));
    return;
  }
  try {
    const files = await writeObjects(format, objects, objects.length > 1 ? 'group' : objects[0].name);
    if (await saveAll(format, files)) progress.markAsCompleted(text('download/successMessage'));
    else progress.markAsCanceled();
  } catch (error) {
    globalThis.reportAppWarning('Export failed', error);
    const reason = reasonOf(error);
    progress.markAsCanceled(`${text('download/errorMessage')}: ${reason}`);
  }
}

async function runExport({ format: id, objectsUuid }: ExportRequest, isRemembered: boolean): Promise<void> {
  const { threejsService, blockingService } = Services;
  const format = findFormat(id);
  if (!format || objectsUuid.length === 0) return;
  if (isRemembered && !NEVER_REMEMBERED.includes(id)) storeText(DEFAULT_FORMAT, id);
  const progress = await blockingService.blockForLongOperation(
    text('download/progressMessage'),
    !isTutorialAtWork(),
    0,
    0,
    true,
  );
  const objects = objectsUuid.flatMap((uuid) => threejsService.getObjectByUUID(uuid) ?? []);
  await write(format, objects, progress);
}
