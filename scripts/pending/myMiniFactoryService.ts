import { Services } from '../core/services';

/** The marketplace: nobody is signed in there yet. */
interface PendingMarketplace {
  getUserDetails(): Promise<unknown>;
  authenticate(flag: boolean): void;
}

/** The dialog that offers an object on the marketplace. */
interface PendingMarketplacePanel {
  saveObjectFromLibrary(geometry: object): void;
}

declare module '../core/services' {
  interface ServiceMap {
    myMiniFactoryService: PendingMarketplace;
    myMiniFactoryPanelService: PendingMarketplacePanel;
  }
}

Services.addFactory('myMiniFactoryService', () => ({
  getUserDetails: async () => {
    throw new Error('The marketplace cannot be reached yet.');
  },
  authenticate: () => {},
}));
Services.addFactory('myMiniFactoryPanelService', () => ({ saveObjectFromLibrary: () => {} }));
