/*
 * Registers a marketplace panel that holds no model data and ignores requests to save an object or
 * load more of a category.
 */
import { Services } from '../core/services';

/** The marketplace's panel, and the dialog that offers an object there. */
interface PendingMarketplacePanel {
  saveObjectFromLibrary(geometry: object): void;
  /**
   * Callers must cope with undefined as well as with a result that lacks its category, its flags
   * or `loadMore`.
   */
  getModelData():
    | { haveMoreObjects?: boolean; category?: { haveMoreObjects?: boolean }; loadMore?(): void }
    | undefined;
  loadMoreCategoryObjects(): void;
}

declare module '../core/services' {
  interface ServiceMap {
    myMiniFactoryPanelService: PendingMarketplacePanel;
  }
}

Services.addFactory('myMiniFactoryPanelService', () => ({
  saveObjectFromLibrary: () => {},
  getModelData: () => undefined,
  loadMoreCategoryObjects: () => {},
}));
