import { Delegate } from '../../core/delegate';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import { type MarketplaceObject, readList } from './marketplaceRecords';
import type { PanelModel } from './panelModel';
import { appendNextPage, appendPage, askBlocked, firstPage } from './resultPages';

interface Choice {
  value: unknown;
  label: unknown;
}

const NO_CATEGORY = -1;

/** The picker of categories, and the models of the category that is listed. */
export function createCategoryRecord() {
  return {
    selectedSubCategory: NO_CATEGORY as unknown,
    subCategories: [] as Choice[],
    haveSubCategory: false,
    haveMoreObjects: false,
    haveCategoryObjects: false,
    showSubCategoryList: false,
    /** The picker adds its loader here. */
    loadCategoryInit: new Delegate<[]>(),
    categoryObjectGrid: {
      objects: [] as MarketplaceObject[],
      totalObjects: [] as MarketplaceObject[],
      totalItems: -1,
      pagingDetails: firstPage(),
    },
  };
}

/** What the tab "browse" does. */
export function createCategoryActions(getModel: () => PanelModel, refreshScrolling: (toTop?: boolean) => void) {
  const { myMiniFactoryService } = Services;
  type Ask = Parameters<typeof appendPage>[2];
  const askForCategory =
    (id: unknown): Ask =>
    (paging) =>
      myMiniFactoryService.searchObjectByCategory(id, paging);
  let askForPage = askForCategory(NO_CATEGORY);

  function emptyList(): void {
    const { category } = getModel();
    category.categoryObjectGrid.objects = [];
    // What the picker shows as chosen can't be chosen again.
    category.selectedSubCategory = NO_CATEGORY;
    category.haveCategoryObjects = false;
    category.haveMoreObjects = false;
  }

  async function listObjects(id: unknown): Promise<void> {
    if (id === undefined || id === null || Number(id) === NO_CATEGORY) return;
    await list(id, askForCategory(id));
  }

  async function list(id: unknown, ask: Ask): Promise<void> {
    const { category } = getModel();
    emptyList();
    askForPage = ask;
    category.categoryObjectGrid.pagingDetails = firstPage();
    category.selectedSubCategory = id;
    const message = text('marketplace/gettingCategory');
    const hasMore = await appendPage(category.categoryObjectGrid, message, ask);
    category.haveCategoryObjects = category.categoryObjectGrid.objects.length > 0;
    category.haveMoreObjects = hasMore === true;
    refreshScrolling();
  }

  async function showSubCategory(entry: MarketplaceObject): Promise<void> {
    if (entry['id'] === undefined) return showObjectList(entry);
    const model = getModel();
    const found = await askBlocked(text('marketplace/loadingCategory'), () =>
      myMiniFactoryService.getCategoryObjectsByCategoryId(entry['id']),
    );
    if (!found) return;
    const children = readList(found['children']).items;
    Object.assign(model, {
      objectTitleIcon: entry['icon'],
      showTitleIcon: false,
      subCategoryList: { ...found, children },
    });
    if (children.length > 0) {
      model.showSubCategoryList = true;
      refreshScrolling();
      return;
    }
    model.objectCategoryList = entry;
    await listObjects(found['id']);
  }

  /** An entry of the fixed list may leave out the marketplace's id: its name is searched for then. */
  async function showObjectList(entry: MarketplaceObject): Promise<void> {
    Object.assign(getModel(), { showTitleIcon: true, objectCategoryList: entry });
    if (entry['id'] !== undefined) return listObjects(entry['id']);
    await list(NO_CATEGORY, (paging) => myMiniFactoryService.searchObjects(String(entry['name']), paging));
  }

  async function categorySelected(chosen?: MarketplaceObject): Promise<void> {
    if (!chosen) return;
    const { category } = getModel();
    const children = readList(chosen['children']).items;
    category.haveSubCategory = children.length > 0;
    category.subCategories = children.map(({ id, name }) => ({ value: id, label: name }));
    getModel().objectCategoryList = chosen;
    if (children.length === 0) return listObjects(chosen['id']);
    category.subCategories.unshift({ value: NO_CATEGORY, label: text('marketplace/chooseSubCategory') });
    category.categoryObjectGrid.totalItems = 0;
    emptyList();
  }

  return {
    showSubCategory,
    showObjectList,
    categorySelected,
    subCategorySelected: (id: unknown) => listObjects(id),
    async loadMoreCategoryObjects() {
      const { category } = getModel();
      if (!category.haveMoreObjects || Services.blockingService.getBlockState()) return;
      const message = text('marketplace/moreOfCategory');
      category.haveMoreObjects = await appendNextPage(category.categoryObjectGrid, message, askForPage);
      refreshScrolling();
    },
    backToMainCategory() {
      emptyList();
      getModel().showSubCategoryList = false;
    },
    backToSubCategory() {
      emptyList();
      refreshScrolling(true);
    },
  };
}
