/*
 * Registers a recorder that reports no recording and takes part in undo with an empty object. A
 * proxy answers for members outside the list, so other code can call the recorder without checking
 * for it.
 */
import { Services } from '../core/services';
import type { TutorialRecordService } from '../tutorials/tutorialRecordService';

/** Nothing is recorded. */
const answers: Partial<TutorialRecordService> = {
  getTutorialRecordingStatus: () => false,
  setFromString: async () => {},
  getUndoRedoData: () => ({}),
  setFromUndoRedo: async () => {},
  recordObjectImport: async () => {},
};

const nothing = () => undefined;

Services.addFactory(
  'tutorialRecordService',
  () =>
    new Proxy(answers as TutorialRecordService, {
      get(target, member, receiver) {
        if (member in target || typeof member === 'symbol' || member === 'then')
          return Reflect.get(target, member, receiver);
        // The answer is a function, not undefined, so a call succeeds; a member read as a plain
        // value is therefore truthy.
        return nothing;
      },
    }),
);
