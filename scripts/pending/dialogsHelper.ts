/*
 * Registers a dialogsHelper that gives every caller the same startup operation, whose methods here
 * change only its name and its completed flag.
 */
import { Services } from '../core/services';
import type { DialogsHelper } from '../ui/dialogsHelper';
import type { LongOperationState } from '../ui/longOperationState';
import { standIn } from './standIn';

Services.addFactory('dialogsHelper', () => {
  const operation: LongOperationState = standIn<LongOperationState>('startupOperation', {
    operationName: 'Please wait',
    completed: false,
    // Returns the operation itself so that calls can be chained.
    startFiniteOperation: () => operation,
    updateFiniteProgress: () => operation,
    updateInfiniteProgress: (name) => {
      // Null or undefined keeps the earlier name; an empty string replaces it.
      operation.operationName = name ?? operation.operationName;
      return operation;
    },
    enableSkip: () => operation,
    disableSkip: () => operation,
    markAsCompleted: () => {
      operation.completed = true;
      return operation;
    },
    markAsCanceled: () => operation,
  });
  return standIn<DialogsHelper>('dialogsHelper', { getApplicationStartupOperation: () => operation });
});
