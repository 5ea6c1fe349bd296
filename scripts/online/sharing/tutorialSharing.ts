import { findImageEntry, listObjectEntries } from '../../../kernel/tutorial/embeddedFiles';
import type { Tutorial } from '../../../kernel/tutorial/tutorial';
import { Services } from '../../core/services';
import { keyOf } from './addressKeys';
import { sharingApi } from './sharingApi';
import { openSharingDialog } from './sharingDialog';

/** Uploads the files that the steps carry, and leaves only their names in the document. */
async function uploadCarriedFiles(id: string, tutorial: Tutorial): Promise<void> {
  for (const step of tutorial.getAllSteps()) {
    const picture = findImageEntry(step);
    if (picture?.imageSrc) {
      picture.fileName = await sharingApi.uploadPicture(id, picture.imageSrc);
      picture.imageSrc = null;
    }
    for (const entry of listObjectEntries(step)) {
      if (!entry.objectEntry) continue;
      const file = Services.tutorialService.base64ToBlob(entry.objectEntry);
      entry.fileName = await sharingApi.uploadCarriedObject(id, file);
      entry.objectEntry = null;
    }
  }
}

/** The dialog that shares a tutorial; the tutorial itself stays as it is. */
export function openTutorialSharingModal(tutorial: Tutorial): void {
  let id: string | undefined;
  const given = {
    name: tutorial.getTitle(),
    description: tutorial.getDescription(),
    difficulty: 'beginner',
  };
  openSharingDialog({
    template: 'upload-tutorial-modal.html',
    given,
    picture: Services.sceneService.takeSceneSnapshot().then(({ imageHQ }) => imageHQ),
    progressText: 'sharing/uploadingTutorial',
    async publish({ name, description, difficulty, image }, tags) {
      const shared = tutorial.packToString();
      const copy = tutorial.clone();
      copy.setTitle(name);
      copy.setDescription(description);
      id = await sharingApi.createTutorial({
        name,
        description,
        stepAmount: copy.getStepAmount(),
        version: copy._version,
        tags,
        fileName: '',
        imageUrl: '',
        validationType: 'sharedTutorials',
        unlisted: 'yes',
        difficulty,
        usedTools: copy.getUniqueTools(),
      });
      await uploadCarriedFiles(id, copy);
      await sharingApi.publishTutorial(id, copy.packToString(), image.replace(/^.*?;base64,/, ''));
      Services.tutorialRecordService.tutorialSaved(shared);
      return Services.referencesManager.resolvePrefixedUrl(`~website/tutorials/${keyOf(id)}`);
    },
    async withdraw() {
      const published = id;
      id = undefined;
      if (published) await sharingApi.deleteTutorial(published);
    },
  });
}
