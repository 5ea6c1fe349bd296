import { MathUtils } from 'three';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import { longWork } from '../../tools/longWork';
import { NEW_PROJECT } from './addressKeys';
import { sharingApi } from './sharingApi';

/** A shared tutorial's name and text; false when there is none under the id. */
export async function loadTutorial(itemId: string): Promise<{ name: string; stringData: string } | false> {
  try {
    const { name, text: stringData } = await sharingApi.readTutorial(itemId);
    return { name, stringData };
  } catch (error) {
    globalThis.reportAppError(error);
    return false;
  }
}

async function chooseProjectName(name: string): Promise<string> {
  const { saveScenesManagerService: projects } = Services;
  await new Promise((resolve) => projects.waitForAPIReady(resolve));
  return projects.isProjectNameAvailable(name) ? name : `${name}_${MathUtils.randInt(1, 100)}`;
}

/** Saves the open project, makes a new one and starts the tutorial in it. */
export async function confirmAndLoadTutorial(itemId: string): Promise<void> {
  const { sceneService, defaultStorageService, tutorialModeService, eventManagerService } = Services;
  if (!(await sceneService.confirmLeavingScene())) return;
  const tutorial = await longWork({
    text: 'messages/tutorials/loading',
    cancellable: false,
    failureText: 'sharing/tutorialNotLoaded',
    async run() {
      const found = await sharingApi.readTutorial(itemId);
      if (!tutorialModeService.isStringDataCorrect(found.text)) {
        throw new Error(text('messages/tutorials/loadedTutorialDoesntHaveStep'));
      }
      if (sceneService.isSceneLoaded() && !(await defaultStorageService.saveAllChanges())) {
        throw new Error(text('sharing/projectNotSaved'));
      }
      return found;
    },
  }).catch(() => undefined);
  if (!tutorial) return;
  const project = await sceneService.newBlankScene(await chooseProjectName(tutorial.name), NEW_PROJECT);
  // The user has been told why.
  if (!project) return;
  eventManagerService.hideProjectsList();
  await tutorialModeService.startLoadedTutorial(tutorial.text);
}
