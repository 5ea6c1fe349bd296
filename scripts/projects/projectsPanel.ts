import { openSite } from '../core/desktop';
import { Services } from '../core/services';
import { inTurn } from '../core/turns';
import type { BrowsableList } from './browsableList';
import { startLongOperation } from './longOperations';
import {
  boundGrid,
  createFormActions,
  createPreview,
  hasName,
  makeNewProjectForm,
  type NewProjectForm,
  type NewProjectRecord,
  stopEvent,
} from './newProjectForm';
import { readDefaultProjectSettings } from './newProjectSettings';
import { type ProjectActions, ProjectListItemModel, searchProjects, sortProjects } from './projectListItem';
import { canLogout, describeUser, logout } from './userCard';

const SOURCE = 'projects-list';
const MOMENT = 1000;
const SCROLLED_FAR = 120;

const reportedToken = ({ token }: Pick<ProjectListItemModel, 'token'>) => ({ ...token, id: String(token.id) });

/** The full page that lists the user's projects and starts new ones. The markup binds its members. */
export class ProjectsPanelModel {
  #list: BrowsableList | undefined;
  readonly #host: HTMLElement;

  showProjectPanel = false;
  showBackToEditorButton = false;
  readonly projectData = {
    items: [] as ProjectListItemModel[],
    totalProjectCountText: '',
    sortValue: 'recentEdited',
    showSideBarAddButton: false,
    projectData: false,
    gridData: { showList: false, showSideBarAddButton: false, sortBy: 'lastOpened' },
  };
  projectStatus = { noItemsFound: true, projectsFound: false, isSearchInVain: false, creatingProjectNow: false };
  searchKeyword = '';
  newProjectSettings: NewProjectForm;
  readonly gridSection: ReturnType<typeof createFormActions>;
  readonly newProjectSettingsPreviewSettingsChanged: () => void;
  readonly isTutorialLoaded = Services.urlSharingService.checkIsTutorialsShared();
  readonly isObjectLoaded = Services.urlSharingService.checkIsObjectShared();
  readonly user = describeUser();
  readonly showLogout = canLogout();

  constructor(host: HTMLElement, isShown: boolean) {
    this.#host = host;
    this.#setShown(isShown);
    this.newProjectSettings = makeNewProjectForm(true);
    this.newProjectSettingsPreviewSettingsChanged = createPreview(() =>
      this.showProjectPanel && this.projectStatus.creatingProjectNow ? this.newProjectSettings : undefined,
    );
    this.gridSection = createFormActions({
      getForm: () => this.newProjectSettings,
      goBack: () => this.refreshResult(),
      isNameAccepted: hasName,
      create: this.createSceneWithGridSetting,
    });
  }

  /** The list is there: from now on the panel shows it. */
  attachList(list: BrowsableList): void {
    this.#list = list;
    this.refreshResult();
  }

  #setShown(shown: boolean): void {
    this.showProjectPanel = shown;
    Services.viewportService.setCovered(shown);
    // What the panel covers must not take the focus.
    for (const area of this.#host.parentElement?.children ?? []) {
      if (area !== this.#host && area instanceof HTMLElement) area.inert = shown;
    }
  }

  show(): void {
    this.#setShown(true);
    this.#list?.logicallyShown();
    this.refreshResult();
  }

  hide = (): void => {
    Services.hotKeysService.leaveProjectView();
    this.#setShown(false);
    Services.hotKeysService.activateViewportScope();
    this.showBackToEditorButton = true;
    this.searchKeyword = '';
    this.#list?.logicallyHide();
  };

  returnToEditor = (): void => {
    this.hide();
    Services.eventManagerService.startNotificationCheck();
  };

  refreshResult = (): void => {
    const actions: ProjectActions = {
      load: this.#load,
      rename: this.#rename,
      delete: this.#delete,
      openMenu: this.openMenu,
      closeMenu: this.closeMenu,
    };
    const all = (this.#list?.getItemsList() ?? []).map((item) => new ProjectListItemModel(item, actions));
    const found = searchProjects(all, this.searchKeyword);
    this.projectData.items = sortProjects(found, this.projectData.sortValue);
    this.projectData.totalProjectCountText = `${all.length} project${all.length > 1 ? 's' : ''}`;
    this.projectStatus = {
      noItemsFound: all.length === 0,
      projectsFound: all.length > 0,
      isSearchInVain: all.length > 0 && found.length === 0,
      creatingProjectNow: false,
    };
  };

  /** An open menu stays, and so does a new project's form: the list shows when that closes. */
  refreshQuietly = (): void => {
    if (this.projectStatus.creatingProjectNow) return;
    const opened = this.projectData.items.find(({ menuOpen }) => menuOpen);
    const giveFocusBack = this.#holdFocus();
    this.refreshResult();
    for (const item of this.projectData.items) item.menuOpen = item.uniqueKey === opened?.uniqueKey;
    // The new rows are there then.
    queueMicrotask(giveFocusBack);
  };

  /** Answers what gives the focus to the same button of the same project, wherever that stands then. */
  #holdFocus(): () => void {
    const listButtons = () =>
      [...this.#host.querySelectorAll('.project-item')].map((row) => [...row.querySelectorAll('button')]);
    const isFocused = (button: HTMLButtonElement) => button === document.activeElement;
    const buttons = listButtons();
    const row = buttons.findIndex((ofProject) => ofProject.some(isFocused));
    const key = this.projectData.items[row]?.uniqueKey;
    const column = buttons[row]?.findIndex(isFocused) ?? 0;
    return () => {
      const place = this.projectData.items.findIndex(({ uniqueKey }) => uniqueKey === key);
      listButtons()[place]?.[column]?.focus();
    };
  }

  searchProject = (): void => this.refreshResult();
  searchProjectBySubmit = (event: Event): void => {
    stopEvent(event);
    this.refreshResult();
  };

  openMenu = (item: ProjectListItemModel): void => {
    this.closeMenu(item);
    item.menuOpen = !item.menuOpen;
  };
  closeMenu = (kept?: ProjectListItemModel): void => {
    for (const item of this.projectData.items) if (item !== kept) item.menuOpen = false;
  };

  closeAllMenus = (): void => this.closeMenu();

  /** Without a preview the placeholder behind it shows. */
  hidePicture = (event: Event): void => {
    (event.currentTarget as HTMLElement).hidden = true;
  };

  changeProjectViewToList = (): void => this.#showAsList(true);
  changeProjectViewToGrid = (): void => this.#showAsList(false);
  #showAsList(showList: boolean): void {
    this.projectData.gridData.showList = showList;
  }

  scrolled = (event: Event): void => {
    const { scrollTop } = event.currentTarget as HTMLElement;
    if (scrollTop > SCROLLED_FAR) this.projectData.showSideBarAddButton = true;
    if (scrollTop === 0) this.projectData.showSideBarAddButton = false;
  };

  valueChanged = (): void => {
    boundGrid(this.newProjectSettings);
    this.newProjectSettingsPreviewSettingsChanged();
  };
  selectProjectName = (event: Event): void => (event.currentTarget as HTMLInputElement).select();

  createNewProject = (): void => {
    this.newProjectSettings = makeNewProjectForm();
    this.projectStatus = { ...this.projectStatus, creatingProjectNow: true };
    this.newProjectSettingsPreviewSettingsChanged();
    // A field can take the focus only once its form shows.
    queueMicrotask(() => this.#host.querySelector<HTMLInputElement>('.new-project-name')?.focus());
  };

  #tellAboutCurrent({ name }: ProjectListItemModel): void {
    Services.notificationsManager.info(`You are already editing project ${name}`);
  }

  /** An undo that goes on would change the next project. */
  #load = async (item: ProjectListItemModel): Promise<void> => inTurn(() => this.#open(item));

  async #open(item: ProjectListItemModel): Promise<void> {
    const { sceneService, usageMonitor } = Services;
    if (item.loaded) {
      this.hide();
      this.#tellAboutCurrent(item);
      return;
    }
    if (!(await sceneService.confirmLeavingScene())) return this.returnToEditor();
    const operation = await startLongOperation(`Loading Project "${item.name}"`);
    try {
      const isOpen = await sceneService.loadScene(item.token, item.name, false, operation);
      if (!isOpen) return;
      usageMonitor.projectOpened(reportedToken(item), item.name, SOURCE);
      this.refreshResult();
    } catch (error) {
      globalThis.reportAppError(error);
      operation.markAsCanceled('Something went wrong');
    } finally {
      if (operation.alive) operation.markAsCanceled();
      this.returnToEditor();
    }
  }

  #rename = (item: ProjectListItemModel): void => {
    if (item.loaded) {
      this.#tellAboutCurrent(item);
      return;
    }
    const model = {
      object: { name: item.name },
      renameProject: async (event?: Event) => {
        stopEvent(event);
        const { name } = model.object;
        this.closeMenu();
        const operation = await startLongOperation(`Renaming Project to "${name}"`);
        const finish = async () => {
          operation.markAsCompleted();
          await dialog.close();
        };
        if (this.#list?.isNameBusy(name)) {
          await finish();
          Services.notificationsManager.warning('This project name is already used');
          return;
        }
        this.#list?.updateNameByToken(item.token, name, async () => {
          await finish();
          this.refreshResult();
        });
      },
      goBack: () => dialog.dismiss(),
    };
    const dialog = Services.dialogsHelper.openCustomDialog({
      modalId: 'renameModal',
      templateUrl: '~currentDeployment/modules/project/templates/rename-project-modal.html',
      backdrop: false,
      keyboard: false,
      model,
    });
  };

  #delete = async (item: ProjectListItemModel): Promise<void> => {
    const { notificationsManager, dialogsHelper, localizationService } = Services;
    if (item.loaded) {
      notificationsManager.info(`You are editing project ${item.name} right now`);
      return;
    }
    const question = 'Are you sure you want delete project {{name}}?';
    const message = localizationService.tryResolveTemplateString(question, { name: item.name });
    const isConfirmed = await dialogsHelper.confirmAction({ message }).catch(globalThis.reportAppError);
    if (!isConfirmed) return;
    const operation = await startLongOperation('Delete Project');
    this.closeMenu();
    await this.#list?.deleteItemsByToken(item.token).catch(globalThis.reportAppError);
    operation.markAsCompleted();
    this.refreshResult();
  };

  createSceneWithGridSetting = async ({ name, ...given }: NewProjectRecord): Promise<void> => {
    const { sceneService, notificationsManager, eventManagerService, usageMonitor, urlSharingService } = Services;
    const isFirst = this.#list?.isEmpty() ?? true;
    if (this.#list?.isNameBusy(name)) {
      notificationsManager.warning('This project name is already used');
      return;
    }
    if (!(await sceneService.confirmLeavingScene())) return;
    const defaults = readDefaultProjectSettings();
    const options = {
      units: given.units || 'mm',
      gridSize: given.gridSize || defaults.size,
      gridStep: given.gridStep || defaults.step,
      orientation: given.orientation || 'XZY',
    };
    const project = await sceneService.newBlankScene(name, options).catch(globalThis.reportAppError);
    this.hide();
    if (!project) {
      notificationsManager.warning('Failed to create new project');
      return;
    }
    if (!isFirst) notificationsManager.success('New project started');
    usageMonitor.projectCreated(reportedToken(project), name, SOURCE);
    eventManagerService.startNotificationCheck();
    await urlSharingService.loadSharedByUrlElements().catch(globalThis.reportAppError);
    if (isFirst) setTimeout(() => eventManagerService.openHelpTour(false), MOMENT);
  };

  userProfileOnClick = (): void => openSite(Services.referencesManager.resolveReference('userProfile'));
  youTubeLinkOnClick = (): void => this.#openWebsite('resources');
  watchModeling101 = (): void => this.#openWebsite('resources/modeling-101');
  exploreTutorials = (): void => this.#openWebsite('tutorials');
  #openWebsite(page: string): void {
    openSite(Services.referencesManager.resolvePrefixedUrl(`~website/${page}`));
  }

  logout = (event: Event): Promise<void> => {
    event.preventDefault();
    return logout();
  };
}
