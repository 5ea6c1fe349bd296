import { Services } from '../core/services';

/** Where projects are kept. */
interface PendingStorage {
  checkForUnsavedTransactions(): Promise<unknown[]>;
  clearUnsavedTransactionsBuffer(): Promise<void>;
  rescheduleChangesSaving(): void;
}

declare module '../core/services' {
  interface ServiceMap {
    defaultStorageService: PendingStorage;
  }
}

Services.addFactory('defaultStorageService', () => ({
  checkForUnsavedTransactions: async () => [],
  clearUnsavedTransactionsBuffer: async () => {},
  rescheduleChangesSaving: () => {},
}));
