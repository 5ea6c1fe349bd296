/*
 * Registers a defaultStorageService that reports no unsaved transactions at every check, and for
 * which clearing the buffer and rescheduling a save do nothing.
 */
import { Services } from '../core/services';
import type { DefaultStorageService } from '../storage/defaultStorageService';
import { standIn } from './standIn';

Services.addFactory('defaultStorageService', () =>
  standIn<DefaultStorageService>('defaultStorageService', {
    checkForUnsavedTransactions: async () => ({
      hasUnsavedTransactions: false,
      unsavedTransactionsCount: 0,
      transactions: [],
    }),
    clearUnsavedTransactionsBuffer: async () => {},
    rescheduleChangesSaving: () => {},
  }),
);
