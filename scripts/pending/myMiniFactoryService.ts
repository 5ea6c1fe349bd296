/*
 * Registers a marketplace without a user: asking for user details rejects, categories come back as
 * an empty list, and signing in or loading an object does nothing.
 */
import { Services } from '../core/services';

/** The marketplace: nobody is signed in there yet. */
interface PendingMarketplace {
  getUserDetails(): Promise<unknown>;
  authenticate(flag: boolean): void;
  getCategoryData(paging: { page: number; per_page: number }): Promise<{ items: { id: number; name: string }[] }>;
  loadObject(object: unknown): void;
}

declare module '../core/services' {
  interface ServiceMap {
    myMiniFactoryService: PendingMarketplace;
  }
}

Services.addFactory('myMiniFactoryService', () => ({
  getUserDetails: async () => {
    // Inside an async function the throw becomes a rejected promise, so callers meet it when they
    // await, not at the call.
    throw new Error('The marketplace cannot be reached yet.');
  },
  authenticate: () => {},
  getCategoryData: async () => ({ items: [] }),
  loadObject: () => {},
}));
