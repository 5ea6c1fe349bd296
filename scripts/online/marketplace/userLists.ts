/*
 * Fills the panel's model with the signed-in user's objects, one page at a time, and with the
 * collections to choose from. Each change of list first clears what is shown, then blocks the
 * editor and loads; the two loaders unblock it at their end, whether the request worked or not.
 * The page number lives in the model's objectGrid, so it has to be set before a load, which reads
 * it from there.
 */
import { isRecord } from '../../../kernel/base/isRecord';
import { Services } from '../../core/services';
import { type MarketplaceObject, readList, updateObjectsLicenseInfo } from './marketplaceRecords';
import type { PanelModel } from './panelModel';
import { firstPage } from './resultPages';

/**
 * Serves both as a list type and as the first part of a single collection's path.
 */
const COLLECTIONS = 'collections';
const NO_COLLECTION = 'select';
/**
 * Just one page of collections is asked for, so this is also the most that the choice can offer.
 */
const MOST_COLLECTIONS = 50;

/**
 * A function, so that each caller gets a fresh array. The total is -1 until an answer has brought
 * the real one.
 */
export const createObjectGrid = () => ({
  objects: [] as MarketplaceObject[],
  currentPage: 1,
  pageSize: 10,
  totalItems: -1,
});

/** The lists that the signed-in user has at the marketplace. */
export function createListActions(getModel: () => PanelModel) {
  const { blockingService, myMiniFactoryService } = Services;

  /** Ends the wait that was begun before. A list that can't be had stays empty. */
  async function loadUserList(path?: string): Promise<void> {
    const model = getModel();
    const { objectGrid } = model;
    try {
      const paging = { per_page: objectGrid.pageSize, page: objectGrid.currentPage };
      const answer = await myMiniFactoryService.getMyObjects(path ?? model.selectedObjectListType, paging);
      // A single collection answers with a record that holds its list under "objects"; the other
      // lists are read from the answer itself.
      const { items, total_count } = readList(path && isRecord(answer) ? answer.objects : answer);
      updateObjectsLicenseInfo(items);
      model.objectsLoaded = total_count > 0;
      // Turns round the order within this page only, not across pages.
      objectGrid.objects = items.reverse();
      objectGrid.totalItems = total_count;
      // With 25 objects and 10 a page, page 2 has a next one, as 20 is less than 25, and page 3
      // has none.
      model.hasNextObjects = objectGrid.currentPage * objectGrid.pageSize < total_count;
      model.hasPreviousObjects = objectGrid.currentPage > 1;
    } catch (error) {
      globalThis.reportAppWarning('A list of the marketplace could not be loaded.', error);
    }
    model.category.loadCategoryInit.call(undefined);
    blockingService.unblock();
  }

  async function loadCollections(): Promise<void> {
    const model = getModel();
    try {
      const paging = { per_page: MOST_COLLECTIONS, page: 1 };
      const { items } = readList(await myMiniFactoryService.getMyObjects(COLLECTIONS, paging));
      model.collectionList = [
        { value: NO_COLLECTION, label: 'Select Collection' },
        ...items.map(({ slug, name }) => ({ value: slug, label: name })),
      ];
      // Counts the collections alone, without the placeholder that heads the list.
      model.showCollectionList = items.length > 0;
      model.showCollectionError = items.length === 0;
      model.selectedCollection = NO_COLLECTION;
    } catch (error) {
      globalThis.reportAppWarning('The collections of the marketplace could not be loaded.', error);
    }
    blockingService.unblock();
  }

  /** The chosen collection's list, when one is shown. */
  const findPath = ({ selectedObjectListType, selectedCollection }: PanelModel) =>
    selectedObjectListType === COLLECTIONS
      ? `${COLLECTIONS}/${encodeURIComponent(selectedCollection ?? '')}`
      : undefined;

  function clearLists(): void {
    const model = getModel();
    model.objects = [];
    model.pagingDetails = firstPage();
    model.haveMoreObjects = false;
    // Copies the fresh values into the existing grid instead of replacing it, so whoever holds the
    // grid sees the reset.
    Object.assign(model.objectGrid, createObjectGrid());
    Object.assign(model, { objectsLoaded: false, hasNextObjects: false, hasPreviousObjects: false });
  }

  async function turnPage(step: number): Promise<void> {
    getModel().objectGrid.currentPage += step;
    void blockingService.block('');
    await loadUserList(findPath(getModel()));
  }

  return {
    loadUserList,
    async changeObjectTypeLoadList(type: string) {
      clearLists();
      Object.assign(getModel(), {
        selectedObjectListType: type,
        showCollectionList: false,
        showCollectionError: false,
      });
      void blockingService.block('');
      // For collections only the choice is loaded; objects follow once the user picks one.
      await (type === COLLECTIONS ? loadCollections() : loadUserList());
    },
    async collectionSelected(slug: string) {
      clearLists();
      getModel().selectedCollection = slug;
      // The placeholder was picked: the lists stay empty, and nothing is blocked or asked for.
      if (slug === NO_COLLECTION) return;
      void blockingService.block('');
      await loadUserList(findPath(getModel()));
    },
    showNextObjects: () => turnPage(1),
    showPreviousObjects: () => turnPage(-1),
  };
}
