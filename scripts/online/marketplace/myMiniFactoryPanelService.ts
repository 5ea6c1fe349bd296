/*
 * Registers the marketplace in the left sidebar, loads its categories once, and builds a new panel
 * model at each real opening. Opening waits for the categories, makes the model, shows the
 * template with it, and then fills in what belongs to the signed-in user. The sidebar client, the
 * model, the categories and the settings live in the closure that the service's methods share. The
 * upload dialog and the selection's event also reach the current model through it.
 */
import { isRecord } from '../../../kernel/base/isRecord';
import { Services } from '../../core/services';
import { reasonOf, text } from '../../core/texts';
import type { SharedItem } from '../../projects/browsableList';
import type { SidebarClient } from '../../ui/panels/panelsManager';
import type { MarketplaceObject } from './marketplaceRecords';
import { MarketplaceRequestError } from './marketplaceRequests';
import { NOT_LOGGED_IN } from './marketplaceSession';
import { createPanelModel } from './panelModel';
import { openPopupForObject, saveObjectFromLibrary } from './uploadDialog';

type Model = ReturnType<typeof createPanelModel>;

/** The marketplace in the left sidebar, and the dialog that uploads objects there. */
interface MyMiniFactoryPanelService {
  openMyMiniFactoryPanelStub(): void;
  /** An open panel is built anew only when forced. */
  openMyMiniFactoryPanel(force?: boolean): Promise<void>;
  openPopupForObject(): void;
  /** Shows a sign-in that was made elsewhere. */
  userSignedIn(): Promise<void>;
  loadMoreCategoryObjects(): Promise<void>;
  getModelData(): Model | undefined;
  saveObjectFromLibrary(item: SharedItem): Promise<unknown>;
}

/**
 * Adds the service to the map of types only; the call of addFactory at the end supplies the
 * service itself.
 */
declare module '../../core/services' {
  interface ServiceMap {
    myMiniFactoryPanelService: MyMiniFactoryPanelService;
  }
}

const PANEL = 'myMiniFactory';
const TEMPLATE = '~currentDeployment/modules/myMiniFactory/templates/myMiniFactory.html';
const CATEGORIES = '~currentDeployment/data/myminifactory-category.json';

/**
 * An answer without a list counts as no categories, but a failed request rejects.
 */
async function loadCategories(): Promise<MarketplaceObject[]> {
  const answer = await Services.HttpService.getJSON(Services.siteLoader.resolveDeploymentUrl(CATEGORIES));
  return isRecord(answer) && Array.isArray(answer.objectList) ? answer.objectList : [];
}

function createMarketplacePanel(): MyMiniFactoryPanelService {
  const { panelsManager, corvanePluginService, blockingService, eventManagerService } = Services;
  let panel: SidebarClient | undefined;
  let model: Model | undefined;
  let categories: MarketplaceObject[] = [];
  let settings: Record<string, unknown> | undefined;

  // Stored values win, and the flag is set only where it is missing. After applyPanelChanges the
  // settings are an empty object, so they aren't fetched again and the next opening writes true
  // into them.
  function loadSettings(): void {
    settings ??= corvanePluginService.getPanelSettings(PANEL);
    settings['recoverUnsavedDataOnStartup'] ??= true;
  }

  // The client arrives through the callback of the registration below; until that has run, this
  // throws.
  function getPanel(): SidebarClient {
    if (!panel) throw new Error('The marketplace has no sidebar to show in.');
    return panel;
  }

  // The model is looked up when the callback runs, so the list is reloaded in the model that is
  // current by then.
  const uploadSelected = () => openPopupForObject(() => void model?.loadUserList());

  function applyPanelChanges(): void {
    settings = {};
    // Hands over a copy, so that defaults written into the settings later don't show up in the
    // stored ones.
    corvanePluginService.setPanelSettings(PANEL, { ...settings });
    panel?.hide(true);
  }

  /** Shows what only a signed-in user has. */
  async function greetUser(shown: Model): Promise<void> {
    void blockingService.block('');
    try {
      shown.userDetails = await Services.myMiniFactoryService.getUserDetails();
      shown.isLoggedIn = true;
      await shown.loadUserList();
    } catch (error) {
      const reason = error instanceof MarketplaceRequestError ? text('marketplace/noAnswer') : reasonOf(error);
      // A missing sign-in is an ordinary state: the panel stays usable with isLoggedIn false, and
      // no obstacle is shown.
      if (reason !== NOT_LOGGED_IN) shown.obstacle = reason;
      blockingService.unblock();
    }
  }

  panelsManager.registerClientForLeftSidebar(
    PANEL,
    text('tools/file/myMiniFactory/text'),
    (client) => {
      panel = client;
    },
    { closeIcon: true },
  );
  loadSettings();
  // A failure is reported here and the promise still fulfils, so an opening that waits for it goes
  // on with an empty list.
  const categoriesLoaded = loadCategories().then(
    (loaded) => {
      categories = loaded;
    },
    (error) => globalThis.reportAppError(error),
  );
  // The model reads the selection once when it is created; this keeps the permission to upload
  // current afterwards.
  eventManagerService.Central.SelectedObjectsLengthChanged.subscribe('services/myMiniFactoryPanelService', (count) => {
    if (model) model.allowObjectUpload = count > 0;
  });

  return {
    openMyMiniFactoryPanelStub: () => Services.notificationsManager.info(text('messages/feature_under_construction')),
    async openMyMiniFactoryPanel(force = false) {
      const shownIn = getPanel();
      // All conditions must hold: a panel that is hidden, or covered by another, is built anew
      // even without force.
      if (!force && model && shownIn.isVisible() && shownIn.isCurrent()) {
        shownIn.makeCurrent();
        return;
      }
      // The model takes the array that stands in the variable now. Loading replaces that array
      // instead of filling it, so a model made earlier would keep the empty one.
      await categoriesLoaded;
      loadSettings();
      model = createPanelModel({ getPanel, openPopupForObject: uploadSelected, applyPanelChanges }, categories);
      if (shownIn.isVisible()) shownIn.makeCurrent();
      await shownIn.showTemplate(TEMPLATE, model, text('tools/file/myMiniFactory/text'));
      await greetUser(model);
    },
    openPopupForObject: uploadSelected,
    // Without a model there is nothing to update; a later opening greets the user itself.
    userSignedIn: async () => model && greetUser(model),
    loadMoreCategoryObjects: async () => model?.category.loadMoreCategoryObjects(),
    getModelData: () => model,
    saveObjectFromLibrary,
  };
}

Services.addFactory('myMiniFactoryPanelService', createMarketplacePanel);
