import { unitOf } from '../../kernel/base/units';
import { Services } from '../core/services';
import { SMALLEST_WORKSPACE } from '../scene/grid/gridSettings';
import { boundGrid, createFormActions, hasName, makeNewProjectForm, type NewProjectRecord } from './newProjectForm';

/** Whether no other project has the name; the user hears otherwise. */
export function isNameFree(name: string): boolean {
  if (Services.saveScenesManagerService.isProjectNameAvailable(name)) return true;
  Services.notificationsManager.warning('This project name is already used. Please give new project another name');
  return false;
}

/** Asks for the name and the grid of a new project; resolves when the dialog begins to close. */
export function openNewProjectDialog(
  alwaysStartNewBlankScene: boolean,
  apply: (project: NewProjectRecord, isAlwaysNew: boolean) => Promise<void>,
): Promise<null> {
  const { siteLoader, dialogsHelper, urlSharingService } = Services;
  const settings = makeNewProjectForm();
  // A smaller workspace would come back with this size.
  settings.size.min = unitOf(settings.units).toShown(SMALLEST_WORKSPACE);
  const projectSaveConfig = {
    name: '',
    removeObjectFromScene: false,
    alwaysStartNewBlankScene,
    removeSceneCheckboxToolTip: 'The objects will be deleted from the current project',
  };
  const { goBack, startNewProject, resetNewProjectSettings } = createFormActions({
    getForm: () => settings,
    goBack: () => void dialog.dismiss(),
    isNameAccepted: (name) => hasName(name) && isNameFree(name),
    async create(project) {
      await dialog.dismiss();
      await apply(project, alwaysStartNewBlankScene || projectSaveConfig.removeObjectFromScene);
      await urlSharingService.loadSharedByUrlElements();
    },
  });
  const model = {
    cubeUrl: siteLoader.resolveDeploymentUrl('~deployment/img/cube-placeholder.png'),
    newProjectSettings: settings,
    projectSaveConfig,
    valueChanged: () => boundGrid(settings),
    saveProjectWithSettings: (event?: Event) => startNewProject(event).catch(globalThis.reportAppError),
    saveProject: (event?: Event) => resetNewProjectSettings(event).catch(globalThis.reportAppError),
    selectProjectName: (event: Event) => (event.currentTarget as HTMLInputElement).select(),
    goBack,
  };
  const dialog = dialogsHelper.openCustomDialog({
    modalId: 'new-project-popup',
    backdrop: false,
    keyboard: false,
    templateUrl: '~currentDeployment/modules/project/templates/new-project-popup.html',
    model,
  });
  return new Promise((resolve) => dialog.callbacks.closing.add(() => resolve(null)));
}
