import { Services } from '../core/services';

/** The progress that the start shows. */
interface StartupOperation {
  operationName: string;
  completed: boolean;
  updateInfiniteProgress(name: string): void;
  markAsCompleted(): void;
}

interface PendingDialogs {
  getApplicationStartupOperation(): StartupOperation;
}

declare module '../core/services' {
  interface ServiceMap {
    dialogsHelper: PendingDialogs;
  }
}

Services.addFactory('dialogsHelper', () => {
  const operation: StartupOperation = {
    operationName: 'Please wait',
    completed: false,
    updateInfiniteProgress: (name) => {
      operation.operationName = name;
    },
    markAsCompleted: () => {
      operation.completed = true;
    },
  };
  return { getApplicationStartupOperation: () => operation };
});
