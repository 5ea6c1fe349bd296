/*
 * Builds the object behind the panel's markup: its fields, and the actions that the markup calls.
 * Searching, the user's lists and the browsing of categories are each made elsewhere or in a
 * helper, but all work on the same fields object. Actions read the event or the row they are
 * given, call the marketplace service, and write the results into those fields. The sidebar itself
 * is reached through the owner, which also opens the upload dialog and resets the panel.
 */
import { isRecord } from '../../../kernel/base/isRecord';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import type { SidebarClient } from '../../ui/panels/panelsManager';
import { createCategoryActions, createCategoryRecord } from './categoryBrowsing';
import type { MarketplaceUser } from './marketplaceApi';
import { getObjectDownloadUrl, type MarketplaceObject } from './marketplaceRecords';
import { appendNextPage, appendPage, firstPage, type ResultPages } from './resultPages';
import { createListActions, createObjectGrid } from './userLists';

/**
 * The panel is asked for at each use instead of being handed over, because the owner may not have
 * it yet when the model is made.
 */
export interface PanelOwner {
  getPanel(): SidebarClient;
  /** Uploads the selected object. */
  openPopupForObject(): void;
  /** Forgets the panel's settings and hides it. */
  applyPanelChanges(): void;
}

/** What a row of the markup carries beside the event. */
type RowScope = Readonly<Record<string, unknown>>;

const LIST_TYPES = [
  { value: 'objects', label: 'My Uploaded Objects' },
  { value: 'collections', label: 'My Collection Objects' },
  { value: 'objects_liked', label: 'My liked Objects' },
];

/**
 * A missing row becomes an empty object, so downloadMyObject then reports that there are no files
 * instead of failing.
 */
const rowOf = (scope: RowScope, name: string): MarketplaceObject => {
  const row = scope[name];
  return isRecord(row) ? row : {};
};
/**
 * The browser clears currentTarget once the event has been handled, so this has to be read before
 * any waiting.
 */
const readChoice = ({ currentTarget }: Event) => (currentTarget as HTMLSelectElement).value;

/**
 * The values before a sign-in or a search. The casts widen fields that start empty, so that later
 * values fit the type inferred from here.
 */
function createFields(categories: readonly MarketplaceObject[]) {
  return {
    listType: 'browse',
    keyword: '',
    objects: [] as MarketplaceObject[],
    objectList: categories,
    objectFound: false,
    showTitleIcon: false,
    pagingDetails: firstPage(),
    haveMoreObjects: false,
    objectTypes: LIST_TYPES,
    selectedObjectListType: 'objects',
    collectionList: [] as { value: unknown; label: unknown }[],
    selectedCollection: undefined as string | undefined,
    category: createCategoryRecord(),
    isLoggedIn: false,
    objectsLoaded: false,
    allowObjectUpload: Services.threejsService.getSelectedObjects().length > 0,
    objectGrid: createObjectGrid(),
    userDetails: {} as MarketplaceUser,
    showCollectionList: false,
    showCollectionError: false,
    hasNextObjects: false,
    hasPreviousObjects: false,
    objectTitleIcon: undefined as unknown,
    subCategoryList: undefined as MarketplaceObject | undefined,
    showSubCategoryList: false,
    objectCategoryList: undefined as MarketplaceObject | undefined,
    /** Why the marketplace can't be used at all. */
    obstacle: '',
  };
}

/**
 * Follows createFields, so a new field is declared there and nowhere else.
 */
export type PanelModel = ReturnType<typeof createFields>;

function createSearchActions(model: PanelModel, refreshScrolling: () => void) {
  const { blockingService, myMiniFactoryService } = Services;
  const search = (paging: ResultPages['pagingDetails']) => myMiniFactoryService.searchObjects(model.keyword, paging);
  return {
    async searchKeyword(event?: Event) {
      // Keeps the browser from submitting the form, which would load the page anew.
      event?.preventDefault();
      // The pages are appended to what is there, so the old results and the old position must go
      // before the first page is fetched.
      model.objects = [];
      model.pagingDetails = firstPage();
      const message = text('marketplace/searching', { keyword: model.keyword });
      // Only an outcome of exactly true means more pages; whatever else appendPage gives counts as
      // the end.
      model.haveMoreObjects = (await appendPage(model, message, search)) === true;
      model.objectFound = model.objects.length > 0;
      refreshScrolling();
    },
    async loadMore() {
      // While something blocks the panel, such as a page still loading, a further call does
      // nothing, so a page isn't asked for twice.
      if (!model.haveMoreObjects || blockingService.getBlockState()) return;
      model.haveMoreObjects = await appendNextPage(model, text('marketplace/loadingMore'), search);
      refreshScrolling();
    },
  };
}

/**
 * Panes are matched by their id and buttons by their data-type, so both must carry the same word,
 * such as "browse". A type that matches none leaves no tab active.
 */
function showTab(holder: HTMLElement, type: string): void {
  for (const pane of holder.querySelectorAll('.mmf-panel-browser > .tab-pane')) {
    pane.classList.toggle('in', pane.id === type);
    pane.classList.toggle('active', pane.id === type);
  }
  for (const tab of holder.querySelectorAll<HTMLElement>('.mmf-tabs > button')) {
    tab.classList.toggle('active', tab.dataset['type'] === type);
  }
}

/** The panel's fields, and what its markup calls. */
export function createPanelModel(owner: PanelOwner, categories: readonly MarketplaceObject[]) {
  const { myMiniFactoryService } = Services;
  const fields = createFields(categories);
  const getModel = () => fields;
  const refreshScrolling = (toTop = false) => {
    // Looked up at each call, as the content exists only once the template is shown; without the
    // area nothing scrolls.
    const [area] = owner.getPanel().findInContent('.mmf-panel');
    if (toTop) area?.scrollTo({ top: 0 });
  };
  // Changes the markup's classes and the field together, since disconnecting relies on the field
  // to know which tab is open.
  const openTab = (type: string) => {
    showTab(owner.getPanel().getContentHolder(), type);
    fields.listType = type;
  };
  const lists = createListActions(getModel);
  const browsing = createCategoryActions(getModel, refreshScrolling);
  // The actions are added to the fields object itself, not to a copy. What the helpers write
  // through getModel is therefore what the markup shows.
  return Object.assign(fields, createSearchActions(fields, refreshScrolling), {
    loadUserList: lists.loadUserList,
    activeTab: ({ currentTarget }: Event) => openTab((currentTarget as HTMLElement).dataset['type'] ?? ''),
    /** By the keyboard: a press of the pointer is taken as a drag, and loads the model when it ends. */
    loadObject({ detail }: MouseEvent, scope: RowScope) {
      // A click made with the keyboard has a detail of 0, while one made with the pointer counts
      // its presses from 1 and is passed over here.
      if (detail === 0) void myMiniFactoryService.loadObject(rowOf(scope, 'object'));
    },
    downloadMyObject(_event: Event, scope: RowScope) {
      const files = getObjectDownloadUrl(rowOf(scope, 'object'));
      if (files.length === 0) Services.notificationsManager.error(text('marketplace/noFiles'), undefined, true);
      // A failure has been told.
      else void myMiniFactoryService.importObjects(files).catch(() => {});
    },
    // The choice is read here, while the event is still being handled, so the lists deal with a
    // plain value.
    changeObjectTypeLoadList: (event: Event) => lists.changeObjectTypeLoadList(readChoice(event)),
    collectionSelected: (event: Event) => lists.collectionSelected(readChoice(event)),
    showNextObjects: lists.showNextObjects,
    showPreviousObjects: lists.showPreviousObjects,
    showSubCategory: (_event: Event, scope: RowScope) => browsing.showSubCategory(rowOf(scope, 'entry')),
    showObjectList: (_event: Event, scope: RowScope) => browsing.showObjectList(rowOf(scope, 'entry')),
    backToMainCategory: browsing.backToMainCategory,
    backToSubCategory: browsing.backToSubCategory,
    category: Object.assign(fields.category, {
      loadMoreCategoryObjects: browsing.loadMoreCategoryObjects,
      categorySelected: browsing.categorySelected,
      // Replaces the action that takes a plain value with one that takes the event of the select
      // element.
      subCategorySelected: (event: Event) => browsing.subCategorySelected(readChoice(event)),
    }),
    /** Whoever isn't signed in does that first. */
    openPopupForObject() {
      // For a user who isn't signed in, the argument true makes the upload dialog follow the
      // sign-in.
      if (fields.isLoggedIn) owner.openPopupForObject();
      else void myMiniFactoryService.authenticate(true);
    },
    // Without the argument the sign-in leads back to the panel instead of the upload dialog.
    connectMyMiniFactory: () => myMiniFactoryService.authenticate(),
    async disConnectMyMiniFactory() {
      // The stored session goes first; if that fails, the panel keeps showing the user as signed
      // in.
      await myMiniFactoryService.disConnectMyMiniFactory();
      // The grid is reset in place, so whatever holds a reference to it sees the empty state as
      // well.
      Object.assign(fields.objectGrid, createObjectGrid());
      Object.assign(fields, { isLoggedIn: false, objectsLoaded: false, userDetails: {} });
      // The user's own tab has nothing to show without a sign-in, so the panel turns to browsing;
      // other tabs stay open.
      if (fields.listType === 'mine') openTab('browse');
    },
    applyPanelChanges: owner.applyPanelChanges,
    closeCallback: async () => {},
  });
}
