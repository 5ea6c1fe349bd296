import { openSite } from '../core/desktop';
import type { EventManagerService } from '../core/eventManagerService';
import { Services } from '../core/services';
import { text } from '../core/texts';
import type { DataItemToken } from '../storage/storedContent';
import { closeMenuAfterUse, watchMenus } from '../ui/openMenus';
import { swallowKeyUp } from '../ui/widgets/floating';
import { makeMenu } from './headerMenu';

const SUBSCRIBER = 'behaviors/headerBehavior';
const MOBILE_WIDTH = 1285;
const RENAME_TEMPLATE = '~currentDeployment/modules/project/templates/rename-project-modal.html';

/** Draws the menu tree; it updates the entries itself until the tree changes. */
function drawMenu(header: HTMLElement): void {
  const place = header.querySelector('.predefined-content-right');
  for (const item of header.querySelectorAll('[data-menu-path]')) item.remove();
  const { children } = Services.uiManager.getMenuRoot();
  place?.before(...children.flatMap(makeMenu));
}

const pathOf = ({ target }: Event) =>
  target instanceof Element ? target.closest<HTMLElement>('[data-menu-path]')?.dataset['menuPath'] : undefined;

function followMenu(header: HTMLElement, model: HeaderModel): void {
  const { uiManager } = Services;
  watchMenus();
  header.addEventListener('click', (event) => {
    const path = pathOf(event);
    if (path === undefined) return;
    closeMenuAfterUse(event, '.close-menu');
    if (event.target instanceof Element && event.target.closest('.close-menu')) model.showMenu = false;
    uiManager.handleMenuClick(path, event);
  });
  header.addEventListener('pointerover', (event) => {
    const path = pathOf(event);
    if (path !== undefined) uiManager.setActiveMenuPath(path);
  });
  header.querySelector('.top-menu')?.addEventListener('pointerleave', () => uiManager.clearActiveMenuPath());
}

function createModel() {
  const { browserDetector, preferencesService, referencesManager } = Services;
  const model = {
    isOnline: true,
    fullscreenUsable: browserDetector.canUseFullScreen(),
    fullScreenHint: text('menus/fullScreen/toggleHint'),
    darkModeHint: text('menus/fullScreen/darkMode'),
    hasMobileMenu: browserDetector.isMobile && innerWidth <= MOBILE_WIDTH,
    showMenu: false,
    openMenu() {
      model.showMenu = !model.showMenu;
    },
    nameProject: '',
    tokenProject: undefined as DataItemToken | undefined,
    logoOnClick: () => openSite(referencesManager.resolvePrefixedUrl('~website/')),
    userProfileOnClick: () => openSite(referencesManager.resolveReference('userProfile')),
    toggleFullScreenMode: () => browserDetector.toggleFullScreen(),
    enableDarkMode: () => preferencesService.toggleLightMode(),
    openMyMiniFactoryPanel: () => Services.myMiniFactoryPanelService.openMyMiniFactoryPanel(),
    projectRename: () => openRenameDialog(model),
    isHelpCenterOpen: false,
    helpCenterTooltip: text('topRightPanel/helpCenterTooltip'),
    toggleHelpCenter() {
      model.isHelpCenterOpen = !model.isHelpCenterOpen;
      const next = model.isHelpCenterOpen ? 'closeHelpCenterTooltip' : 'helpCenterTooltip';
      model.helpCenterTooltip = text(`topRightPanel/${next}`);
      if (model.isHelpCenterOpen) Services.eventManagerService.loadHelpCenter();
    },
  };
  return model;
}

type HeaderModel = ReturnType<typeof createModel>;

/** Esc closes the help centre, and so does the tour, which speaks of what lies behind it. */
function closeHelpWhenLeft(model: HeaderModel, events: EventManagerService): void {
  const close = () => model.isHelpCenterOpen && model.toggleHelpCenter();
  events.Central.OpenHelpTour.subscribe(close, `${SUBSCRIBER}/help`);
  window.addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Escape' || !model.isHelpCenterOpen || document.querySelector('.modal.in')) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      swallowKeyUp(event.key);
      close();
    },
    true,
  );
}

function openRenameDialog(header: HeaderModel): void {
  const { dialogsHelper, saveScenesManagerService, notificationsManager } = Services;
  const object = { name: header.nameProject, token: header.tokenProject };
  const dialog = dialogsHelper.openCustomDialog({
    modalId: 'renameModal',
    templateUrl: RENAME_TEMPLATE,
    backdrop: false,
    keyboard: false,
    model: {
      object,
      goBack: () => dialog.close(),
      async renameProject(event: Event) {
        event.preventDefault();
        const name = object.name.trim();
        if (!name || !object.token) return;
        if (!saveScenesManagerService.isProjectNameAvailable(name)) {
          notificationsManager.warning('This project name is already used');
          return;
        }
        await rename(header, object.token, name);
        await dialog.close();
      },
    },
  });
}

async function rename(header: HeaderModel, token: DataItemToken, name: string): Promise<void> {
  const { blockingService, saveScenesManagerService, notificationsManager, eventManagerService } = Services;
  const operation = blockingService.blockForLongOperation(`Renaming Project to "${name}"`);
  try {
    if ((await saveScenesManagerService.updateSavedProjectName(token, name)) === undefined) {
      header.nameProject = name;
      eventManagerService.currentSceneChanged(token, name);
      notificationsManager.success('This project updated successfully');
    }
    operation.markAsCompleted();
  } catch (error) {
    globalThis.reportAppError(error);
    operation.markAsCanceled();
    notificationsManager.error('Unable to update projects list. Please reload page');
  }
}

/** The bar across the top: menus, the project's name, and what concerns the whole window. */
Services.behaviorsManager.registerBehavior('headerBehavior', {
  dependencies: ['eventManagerService', 'networkMonitor', 'templatesManager', 'uiManager'],
  attach(header, events, network, templates, uiManager) {
    const model = createModel();
    drawMenu(header);
    header.querySelector('.navbar')?.classList.toggle('mobile-menu-div', Services.browserDetector.isMobile);
    followMenu(header, model);
    closeHelpWhenLeft(model, events);
    events.GUI.MenuUpdated.subscribe(() => drawMenu(header), SUBSCRIBER);
    events.Central.CurrentSceneChanged.subscribe((token, name) => {
      model.nameProject = name;
      model.tokenProject = token as DataItemToken | undefined;
    }, SUBSCRIBER);
    events.Tutorial.TutorialActiveStepChanged.subscribe(() => {
      const root = uiManager.getMenuRoot();
      root.refreshProperties(true, true);
      const isHighlighted = root.children.some((item) => item.isTutorialHighlight);
      header.querySelector('.navbar')?.classList.toggle('highlight-bar', isHighlighted);
    }, SUBSCRIBER);
    network.addOnlineStateChangeListener('headerBehavior', (online) => {
      model.isOnline = online;
      document.body.classList.toggle('offline-mode', !online);
    });
    for (const part of header.querySelectorAll('[data-header-part]')) templates.bindMarkup(part, model);
  },
});
