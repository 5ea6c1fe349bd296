import type { Mesh as LibraryMesh, MeshPhongMaterial } from 'three';
import { nextTurn, yieldWhenDue } from '../../kernel/base/slices';
import { groupBy } from '../../kernel/base/sorting';
import type { SceneObject } from '../../kernel/geometry/contracts';
import { isMesh } from '../../kernel/geometry/isMesh';
import type { Mesh } from '../../kernel/geometry/mesh';
import { ImageMaps } from '../../kernel/materials/imageMaps';
import type { FileMap } from '../../libs/assimp/contracts';
import { isConvertible } from '../../libs/assimp/formats';
import { Services } from '../core/services';
import { text } from '../core/texts';
import type { LongOperationState } from '../ui/dialogs/longOperationState';
import { tellFailedFile } from './failedFile';
import { joinFittingPieces } from './fittingPieces';
import { readProjectFile, readStlFile, readSvgFile, toKernelMesh, withoutEnding } from './importedObjects';
import { fitGrid, placeObjects } from './importPlacement';
import { readBytes } from './readFileService';

/** What one choice of files, or one drop, brings into the project. */
export interface ImportBatch {
  /** From drawings and foreign files: they are centred and turned as they are placed. */
  converted: SceneObject[];
  /** Those of them that have their materials already. */
  finished: Set<SceneObject>;
  /** From project files: they keep the place that is stored with them. */
  stored: SceneObject[];
  /** Its `aborting` asks the batch to stop. */
  progress: LongOperationState;
  /** How the user came here, for the usage report. */
  approach: unknown;
  /** Resolves once a cancel has ended the conversions, which then never answer. */
  canceled: Promise<void>;
  /** The user has been told of files that could not be brought in. */
  hasFailures: boolean;
}

type Kind = 'project' | 'drawing' | 'stl' | 'other';

/** Slots store the place of a picture in one byte. */
const MOST_PICTURES = 256;

export function kindOf({ name }: { name: string }): Kind {
  if (name.endsWith('.corvane')) return 'project';
  if (name.endsWith('.svg')) return 'drawing';
  return name.toLowerCase().endsWith('.stl') ? 'stl' : 'other';
}

/** Lets the others go on when one cannot be brought in. */
async function attempt<Source extends { name: string }, Result>(
  batch: ImportBatch,
  source: Source,
  run: (source: Source) => Promise<Result>,
): Promise<Result | undefined> {
  try {
    return await run(source);
  } catch (error) {
    batch.hasFailures = true;
    tellFailedFile(source.name, error);
    return undefined;
  }
}

function explainRefusal({ name, type }: File): string {
  if (kindOf({ name: name.toLowerCase() }) !== 'other') return text('import/capitalEnding');
  if (/\.(zip|gz|7z|rar)$/i.test(name)) return text('import/archive');
  return text(type.startsWith('image/') ? 'import/picture' : 'import/unknownFormat');
}

/** Lists of materials, and pictures also of kinds that the browser doesn't know. */
const COMPANION = /\.(mtl|material|png|jpe?g|webp|gif|bmp|tga|dds|ktx2?|pcx|tiff?|exr|hdr|psd)$/i;

const mayBelongToModel = ({ name, type }: File) =>
  isConvertible(name) || COMPANION.test(name) || type.startsWith('image/');

/** Some files only come along with a model; by themselves they hold none. */
async function refuseStrayFiles(batch: ImportBatch, files: readonly File[]): Promise<void> {
  for (const file of files) {
    await attempt(batch, file, async () => {
      // Folders look like files, but can't be read.
      await file.slice(0, 1).arrayBuffer();
      throw new Error(explainRefusal(file));
    });
  }
}

async function readForeignFiles(batch: ImportBatch, files: readonly File[]): Promise<LibraryMesh[]> {
  if (!files.some(({ name }) => isConvertible(name))) {
    await refuseStrayFiles(batch, files);
    return [];
  }
  const bytes: FileMap = {};
  await Promise.all(
    files.map(async (file) => {
      const content = await attempt(batch, file, readBytes);
      if (content) bytes[file.name] = content;
    }),
  );
  if (batch.progress.aborting || Object.keys(bytes).length === 0) return [];
  batch.progress.updateInfiniteProgress(text('import/importing'));
  const requested = new Set<string>();
  const meshes = await Promise.race([Services.assimpService.import(bytes, requested), batch.canceled.then(() => [])]);
  if (batch.progress.aborting) return [];
  const isStray = (file: File) => file.name in bytes && !requested.has(file.name) && !mayBelongToModel(file);
  await refuseStrayFiles(batch, files.filter(isStray));
  // Its dialogs have told why.
  if (meshes.length === 0 && Object.keys(bytes).some(isConvertible)) batch.hasFailures = true;
  return meshes;
}

/** Reads every file by its kind; what comes of it lies in the batch's lists. */
async function readFiles(batch: ImportBatch, files: readonly File[]): Promise<void> {
  const ofKind = (kind: Kind) => files.filter((file) => kindOf(file) === kind);
  const tasks = Promise.all([
    ...ofKind('project').map(async (file) => {
      batch.stored.push(...((await attempt(batch, file, readProjectFile)) ?? []));
    }),
    ...ofKind('drawing').map(async (file) => {
      const profile = await attempt(batch, file, (drawing) => readSvgFile(drawing, batch));
      if (profile) batch.converted.push(profile);
    }),
  ]);
  const meshes = await readForeignFiles(batch, ofKind('other'));
  for (const file of ofKind('stl')) {
    if (batch.progress.aborting) return;
    const mesh = await attempt(batch, file, readStlFile);
    if (mesh) meshes.push(mesh);
  }
  await tasks;
  await convert(batch, meshes);
}

async function convert(batch: ImportBatch, meshes: readonly LibraryMesh[]): Promise<void> {
  for (const [file, parts] of groupBy(meshes, ({ userData }) => String(userData['file']))) {
    const pieces: Mesh[] = [];
    for (const part of parts) {
      await yieldWhenDue();
      if (batch.progress.aborting) return;
      batch.progress.updateInfiniteProgress(text('import/makingMeshes'));
      const piece = await attempt(batch, part, toKernelMesh);
      if (piece) pieces.push(piece);
    }
    const { finished, others } = await joinFittingPieces(pieces, withoutEnding(file));
    batch.converted.push(...finished, ...others);
    for (const object of finished) batch.finished.add(object);
  }
}

/** Not every material can carry pictures. */
type Pictured = Partial<Pick<MeshPhongMaterial, 'map' | 'bumpMap' | 'normalMap'>>;

/** Leaves out pictures for which the project has no room; answers how many. */
function dropExcessPictures({ material }: SceneObject): number {
  const [look] = [material].flat() as (Pictured | undefined)[];
  const added = new Set<string>();
  let dropped = 0;
  for (const [name, kind] of [
    ['map', 'texture'],
    ['bumpMap', 'bump'],
    ['normalMap', 'normal'],
  ] as const) {
    const picture = look?.[name];
    if (!picture || ImageMaps[`${kind}Map`][picture.uuid] !== undefined || added.has(picture.uuid)) continue;
    if (ImageMaps[`${kind}Data`].length + added.size < MOST_PICTURES) added.add(picture.uuid);
    else {
      look[name] = null;
      dropped++;
    }
  }
  return dropped;
}

async function addConverted(
  object: SceneObject,
  isFinished: boolean,
  progress: LongOperationState,
): Promise<SceneObject | false> {
  const { threejsService, sceneService } = Services;
  const options = { skipUndo: true, skipSnap: true, blocking: progress };
  if (!object.geometry.isMesh()) return threejsService.addProfileToScene(object, options);
  if (!isFinished)
    await sceneService.handleMaterialImporting(object as Parameters<typeof sceneService.handleMaterialImporting>[0]);
  return threejsService.addToScene(object, options);
}

async function addStored(object: SceneObject, progress: LongOperationState): Promise<SceneObject | false> {
  const { threejsService, mainService } = Services;
  const options = { skipUndo: true, skipSnap: true, blocking: progress };
  const added = object.geometry.isMesh()
    ? await threejsService.addToScene(object, options)
    : await threejsService.addProfileToScene(object, options);
  if (!added) return false;
  added.updateDimensionsUnits(mainService.getUnits());
  // Drawn whole until here.
  if (isMesh(added)) added.drawParts();
  return added;
}

async function addAll(batch: ImportBatch): Promise<SceneObject[]> {
  const { converted, stored, progress } = batch;
  const added: SceneObject[] = [];
  let droppedPictures = 0;
  const addEach = async (objects: readonly SceneObject[], add: typeof addStored) => {
    for (const object of objects) {
      await yieldWhenDue();
      if (progress.aborting) return;
      const result = await attempt(batch, object, (whole) => add(whole, progress));
      if (result) added.push(result);
    }
  };
  await addEach(converted, (object, operation) => {
    const isFinished = batch.finished.has(object);
    if (!isFinished) droppedPictures += dropExcessPictures(object);
    return addConverted(object, isFinished, operation);
  });
  await addEach(stored, addStored);
  if (droppedPictures > 0) Services.notificationsManager.warning(text('import/tooManyPictures'));
  return added;
}

function recordForTutorial(): void {
  const { tutorialRecordService, tutorialService } = Services;
  if (!tutorialRecordService.getTutorialRecordingStatus()) return;
  tutorialRecordService.refreshObjectsMap();
  void tutorialRecordService.recordObjectImport(tutorialService.getSortedForTutorialSelectedObjects());
  tutorialRecordService.refreshCurrentSelectionMap();
}

/** Places and adds the objects; one undo step takes all of them away again, also those of a cancelled import. */
async function addToProject(batch: ImportBatch): Promise<void> {
  const { threejsService, undoRedoLogService, regionSelectionService, eventManagerService, usageMonitor } = Services;
  const step = undoRedoLogService.beginActionForUndo('import').captureCurrentSelection();
  const selectedBefore = threejsService.getSelectedObjectUUIDs();
  const extent = await placeObjects(batch.converted, batch.stored);
  batch.progress.updateInfiniteProgress(text('import/adding'));
  const added = await addAll(batch);
  threejsService.updateLightReferences(added);
  await nextTurn();
  if (added.length === 0) {
    // The scene has said why it takes none of them.
    batch.hasFailures = true;
    batch.converted = batch.stored = [];
    return;
  }
  fitGrid(extent, step);
  if (regionSelectionService.hasSelection()) regionSelectionService.deselectRegions();
  threejsService.selectObjects(added);
  threejsService.deselectObjects(selectedBefore);
  eventManagerService.Central.InvokeDimensionsScale.broadcast();
  eventManagerService.sceneUpdated(eventManagerService.SceneUpdateReasons.ObjectsAdded);
  const approach = typeof batch.approach === 'string' ? batch.approach : undefined;
  usageMonitor.appFeatureUsedWithResult('import', false, batch.converted, approach);
  step.objectsAdded(added, true).operationCompleted();
  recordForTutorial();
}

/** Reads the files and adds what they hold. */
export async function runBatch(batch: ImportBatch, files: readonly File[]): Promise<void> {
  await readFiles(batch, files);
  if (batch.progress.aborting || batch.converted.length + batch.stored.length === 0) return;
  await addToProject(batch);
}
