import { Services } from '../core/services';
import {
  currentUnits,
  gridIn,
  readDefaultProjectSettings,
  readNewProjectSettings,
  rememberGrid,
  storeNewProjectSettings,
} from './newProjectSettings';
import type { NewProjectOptions } from './sceneService';

type ChosenOptions = NewProjectOptions & { name: string };

const MIN_STEP = 0.1;

/** Form events would reload the page. */
export function stopEvent(event?: Event): void {
  event?.preventDefault();
  event?.stopPropagation();
}

/** Whether the name can be given to a new project; the user hears why not. */
export function checkNewName(name: string, emptyMessage: string): boolean {
  const { notificationsManager, saveScenesManagerService } = Services;
  if (!name.trim()) {
    notificationsManager.warning(emptyMessage);
    return false;
  }
  if (saveScenesManagerService.isProjectNameAvailable(name)) return true;
  notificationsManager.warning('This project name is already used. Please give new project another name');
  return false;
}

/** Asks for the name and the grid of a new project; resolves when the dialog begins to close. */
export function openNewProjectDialog(
  alwaysStartNewBlankScene: boolean,
  apply: (options: ChosenOptions, isAlwaysNew: boolean) => Promise<void>,
): Promise<null> {
  const { siteLoader, saveScenesManagerService, dialogsHelper, urlSharingService } = Services;
  const stored = readNewProjectSettings();
  const units = currentUnits();
  const { size, step } = gridIn(units, stored);
  const isMetric = units === 'mm';
  const settings = {
    name: saveScenesManagerService.getNewProjectName(false),
    size: { value: size, min: isMetric ? 100 : 4, max: isMetric ? 1_000_000 : 40_000 },
    step: { value: step, min: MIN_STEP, max: isMetric ? 100_000 : 1000 },
    themeMode: 'light' as 'light' | 'dark',
    changeUnits: false,
    units: units as string,
    orientation: stored.orientationMode,
    previewSettings: false,
    canvasPreviewSrc: '',
  };
  const projectSaveConfig = {
    name: '',
    removeObjectFromScene: false,
    alwaysStartNewBlankScene,
    removeSceneCheckboxToolTip: 'The objects will be deleted from the current project',
  };

  async function create(options: NewProjectOptions, remember: () => void): Promise<void> {
    const name = settings.name.trim();
    if (!checkNewName(settings.name, 'Please enter a project name')) return;
    await model.customPopupModal.dismiss();
    try {
      await apply({ ...options, name }, alwaysStartNewBlankScene || projectSaveConfig.removeObjectFromScene);
      remember();
      await urlSharingService.loadSharedByUrlElements();
    } catch (error) {
      globalThis.reportAppError(error);
    }
  }

  const model = {
    cubeUrl: siteLoader.resolveDeploymentUrl('~deployment/img/cube-placeholder.png'),
    newProjectSettings: settings,
    projectSaveConfig,
    valueChanged() {
      settings.step.value = Math.max(MIN_STEP, settings.step.value);
      settings.size.value = Math.max(2 * settings.step.value, settings.size.value);
    },
    saveProjectWithSettings(event?: Event) {
      stopEvent(event);
      const { size, step, orientation, themeMode } = settings;
      const options = { gridSize: size.value, gridStep: step.value, units: settings.units, orientation, themeMode };
      return create(options, () => rememberGrid(size.value, step.value, orientation));
    },
    saveProject(event?: Event) {
      stopEvent(event);
      const defaults = readDefaultProjectSettings();
      const grid = gridIn(units, defaults);
      const options = { gridSize: grid.size, gridStep: grid.step, orientation: defaults.orientationMode, units };
      return create(options, () => storeNewProjectSettings(defaults));
    },
    selectProjectName: (event: Event) => (event.currentTarget as HTMLInputElement).select(),
    goBack: () => model.customPopupModal.dismiss(),
    customPopupModal: undefined as unknown as ReturnType<typeof dialogsHelper.openCustomDialog>,
  };
  model.customPopupModal = dialogsHelper.openCustomDialog({
    modalId: 'new-project-popup',
    backdrop: false,
    keyboard: false,
    templateUrl: '~currentDeployment/modules/project/templates/new-project-popup.html',
    model,
  });
  return new Promise((resolve) => model.customPopupModal.callbacks.closing.add(() => resolve(null)));
}
