import { Matrix4 } from 'three';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { ObjectPacker } from '../../../kernel/geometry/packages/objectPacker';
import { Services } from '../../core/services';
import { text, warn } from '../../core/texts';
import { mayBringInObjects } from '../../selection/selectionQuestions';
import { longWork, tellFailure } from '../../tools/longWork';
import { isTutorialAtWork } from '../../tools/tutorialGate';
import { sharingApi } from './sharingApi';

interface SharedObject {
  name: string;
  matrix: number[];
}

async function addObject(id: string, { name, matrix }: SharedObject): Promise<void> {
  const { threejsService, regionSelectionService, undoRedoLogService, objectSerializer } = Services;
  let added: SceneObject | false = false;
  await longWork({
    text: 'sharing/loadingObject',
    cancellable: false,
    completionText: 'sharing/objectLoaded',
    failureText: 'sharing/notLoaded',
    async run() {
      const packages = await objectSerializer.deserializeObjectPackage(await sharingApi.downloadObject(id));
      if (!packages) throw new Error('The shared file holds no object.');
      const mesh = new ObjectPacker().unpack(packages);
      const step = undoRedoLogService.beginActionForUndo('loadSharedObjects').captureCurrentSelection();
      const place = new Matrix4().fromArray(matrix);
      added = await threejsService.addObjectToSceneByGeometryDataAndEnlargeWorkspace(step, {
        mesh,
        matrix: place,
        name,
      });
      if (!added) throw new Error('The shared object is empty.');
      if (regionSelectionService.hasSelection()) regionSelectionService.deselectRegions();
      threejsService.deselectAllObjects();
      added.updateDimensionsUnits(threejsService.getUnits());
      threejsService.updateLightReferences([added]);
      threejsService.selectObjects([added]);
      step.objectAdded(added, true).operationCompleted();
    },
    restore() {
      if (added) threejsService.deleteObjects([added.uuid], true);
    },
  });
}

/** Asks whether the object of a link is wanted, and adds it to the scene. */
export async function offerSharedObject(id: string): Promise<void> {
  if (isTutorialAtWork()) {
    warn('messages/tutorials/importBlockedByTutorial');
    return;
  }
  let shared: SharedObject;
  try {
    shared = await sharingApi.readObject(id);
  } catch (error) {
    tellFailure(error, { failureText: 'sharing/deadLink' });
    return;
  }
  const answer = await Services.dialogsHelper.makeChoice({
    message: text('messages/confirmObjectLading', { objectName: shared.name || 'Mesh' }),
    choices: [
      { value: 'yes', text: text('buttons/yes'), isDefaultOption: true },
      { value: 'no', text: text('buttons/no') },
    ],
    showDefaultCancel: false,
  });
  // A failure has been told.
  if (answer === 'yes' && (await mayBringInObjects())) await addObject(id, shared).catch(() => {});
}
