import { Services } from '../core/services';
import type { BrowsableList } from './browsableList';
import { waitForStart } from './longOperations';
import { registerNewProjectFields } from './newProjectForm';
import { ProjectsPanelModel } from './projectsPanel';

const TEMPLATES = '~currentDeployment/modules/project/templates';
const IMAGES = '~deployment/img/';

declare module '../core/services' {
  interface ServiceMap {
    /** The projects list, as the page's own scripts reach it. */
    browsableProjectsList: BrowsableList;
  }
}

const waitForList = () =>
  new Promise<BrowsableList>((resolve) => Services.saveScenesManagerService.waitForAPIReady(resolve));

function offerProjectForSharedObject(panel: ProjectsPanelModel): void {
  const model = {
    createNewProject: () => {
      panel.createNewProject();
      return dialog.close();
    },
    closePopup: () => dialog.close(),
  };
  const dialog = Services.dialogsHelper.openCustomDialog({
    modalId: 'project-choose-modal',
    templateUrl: `${TEMPLATES}/project-choose-modal.html`,
    backdrop: false,
    keyboard: false,
    model,
  });
}

async function openWhatWasShared(panel: ProjectsPanelModel): Promise<void> {
  const { urlSharingService } = Services;
  if (panel.isTutorialLoaded) await urlSharingService.loadSharedByUrlElements();
  else if (urlSharingService.checkIsOpenWithCorvane()) {
    panel.createNewProject();
    await panel.gridSection.startNewProject();
  }
  if (panel.isObjectLoaded) offerProjectForSharedObject(panel);
}

async function showProjects(panel: ProjectsPanelModel): Promise<void> {
  await waitForStart();
  const list = await waitForList();
  try {
    Services.addConstant('browsableProjectsList', list);
    await list.ensureInitializedAndLogicallyVisible();
  } catch (error) {
    globalThis.reportAppError(error);
    Services.notificationsManager.error('Unable to load projects list. Please reload page');
  }
  panel.attachList(list);
  if (!panel.showProjectPanel) list.logicallyHide();
  await openWhatWasShared(panel);
}

function followProjects(panel: ProjectsPanelModel): void {
  const { saveScenesManagerService, hotKeysService } = Services;
  const {
    whenProjectsListOpening,
    whenProjectAdded,
    whenProjectDeleted,
    whenProjectRenamed,
    whenProjectStored,
    whenProjectsChangedElsewhere,
  } = saveScenesManagerService;
  whenProjectsListOpening.add(() => {
    hotKeysService.enterProjectView();
    panel.show();
  });
  for (const changed of [whenProjectAdded, whenProjectDeleted, whenProjectRenamed]) changed.add(panel.refreshResult);
  for (const changed of [whenProjectStored, whenProjectsChangedElsewhere]) changed.add(panel.refreshQuietly);
}

let usesCount = 0;

Services.behaviorsManager.registerBehavior('projectBehaviour', {
  attach(element) {
    const { eventManagerService, HttpService, templatesManager, siteLoader } = Services;
    const isExploreLink = Boolean(
      HttpService.getParameterByName('explore-token') && HttpService.getParameterByName('entity-id'),
    );
    const panel = new ProjectsPanelModel(element, !isExploreLink);
    const subscriber = eventManagerService.getSubscriber(`behaviors/projectBehaviour#${usesCount++}`);
    eventManagerService.Central.HideProjectsList.subscribe(subscriber, panel.hide);

    const show = async () => {
      const panelMarkup = templatesManager.get(`${TEMPLATES}/projectPanel.html`);
      await registerNewProjectFields();
      const markup = await panelMarkup;
      const pictures = siteLoader.resolveDeploymentUrl(IMAGES);
      await templatesManager.renderWithInnerHTML(element, markup.replaceAll(IMAGES, pictures), panel);
      if (isExploreLink) return;
      followProjects(panel);
      await showProjects(panel);
    };
    element.dataset['state'] = 'loading';
    show()
      .catch(globalThis.reportAppError)
      .finally(() => {
        element.dataset['state'] = 'ready';
      });
  },
});
